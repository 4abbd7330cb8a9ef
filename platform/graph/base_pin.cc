/*
 * Makes and breaks connections, and keeps the partner and the media type of the current one.
 * Connect gathers candidate types and hands them to TryType, which runs Accept on this side and
 * ReceiveConnection on the other. A failure goes through Break, so that the next type starts from
 * an unconnected pin. Connect, ReceiveConnection and Disconnect hold the filter's lock and refuse
 * unless the filter is stopped. The type also has a mutex, for readers on other threads.
 */
#include "platform/graph/base_pin.h"

namespace base_classes_port {
namespace {

// Stores no types but asks the pin for each position as it is reached. Its reference to the pin
// counts on the filter and so keeps both alive.
class TypeEnumerator : public zenmo::Implements<IEnumMediaTypes> {
 public:
  explicit TypeEnumerator(BasePin* pin) : pin_(pin) {}

  HRESULT Next(ULONG count, MediaType* types, ULONG* fetched) override {
    if (!types) return E_POINTER;
    ULONG found = 0;
    // Anything but S_OK ends the list, a failure included. With 3 types left and 5 asked for, it
    // fills 3 and returns S_FALSE.
    while (found < count && pin_->GetMediaType(position_, &types[found]) == S_OK) {
      ++position_;
      ++found;
    }
    if (fetched) *fetched = found;
    return found == count ? S_OK : S_FALSE;
  }
  HRESULT Reset() override {
    position_ = 0;
    return S_OK;
  }

 private:
  const scoped_refptr<BasePin> pin_;
  int position_ = 0;
};

}  // namespace

BasePin::BasePin(const char* name, BaseFilter* filter, base::Lock* lock, HRESULT*,
                 const wchar_t* pin_name, PinDirection direction)
    : object_name_(name ? name : ""),
      pin_name_(pin_name ? pin_name : L""),
      filter_(filter),
      lock_(lock),
      direction_(direction) {}

HRESULT BasePin::SetMediaType(const MediaType* type) {
  if (!type) return E_POINTER;
  std::lock_guard hold(type_mutex_);
  type_ = *type;
  return S_OK;
}

HRESULT BasePin::CheckConnect(IPin* partner) {
  PinDirection direction;
  const HRESULT result = partner->QueryDirection(&direction);
  if (FAILED(result)) return result;
  return direction == direction_ ? VFW_E_INVALID_DIRECTION : S_OK;
}

HRESULT BasePin::Connect(IPin* receiver, const MediaType* wanted) {
  if (!receiver) return E_POINTER;
  base::AutoLock hold(*lock_);
  if (partner_) return VFW_E_ALREADY_CONNECTED;
  if (!filter_->IsStopped()) return VFW_E_NOT_STOPPED;
  // Only a type with all three GUIDs set is tried by itself; a partial one merely narrows the
  // offers below.
  if (wanted && wanted->major_type != GUID_NULL && wanted->subtype != GUID_NULL &&
      wanted->format_type != GUID_NULL) {
    return TryType(receiver, *wanted);
  }

  // Of all failures the first one that says more than "not this type".
  HRESULT failure = VFW_E_NO_ACCEPTABLE_TYPES;
  // The receiver's offers are tried before the pin's own. A side that can't enumerate is passed
  // over.
  for (IPin* source : {receiver, static_cast<IPin*>(this)}) {
    scoped_refptr<IEnumMediaTypes> offers;
    if (FAILED(source->EnumMediaTypes(offers.Receive()))) continue;
    for (MediaType offer; offers->Next(1, &offer, nullptr) == S_OK; offer = MediaType()) {
      if (wanted && !offer.Matches(*wanted)) continue;
      const HRESULT result = TryType(receiver, offer);
      if (SUCCEEDED(result)) return S_OK;
      // After VFW_E_TYPE_NOT_ACCEPTED, VFW_E_NO_TRANSPORT and E_FAIL, for example, the caller gets
      // VFW_E_NO_TRANSPORT.
      if (failure == VFW_E_NO_ACCEPTABLE_TYPES && result != VFW_E_TYPE_NOT_ACCEPTED) {
        failure = result;
      }
    }
  }
  return failure;
}

HRESULT BasePin::TryType(IPin* receiver, const MediaType& type) {
  HRESULT result = Accept(receiver, type);
  if (SUCCEEDED(result)) result = receiver->ReceiveConnection(this, &type);
  if (SUCCEEDED(result)) {
    result = CompleteConnect(receiver);
    // The partner has finished its side by now, and Break clears only ours.
    if (FAILED(result)) receiver->Disconnect();
  }
  // This also runs when CheckConnect has failed, before there was a partner, so BreakConnect
  // overrides must cope with a half-made connection.
  if (FAILED(result)) Break();
  return result;
}

HRESULT BasePin::ReceiveConnection(IPin* connector, const MediaType* type) {
  if (!connector || !type) return E_POINTER;
  base::AutoLock hold(*lock_);
  if (partner_) return VFW_E_ALREADY_CONNECTED;
  if (!filter_->IsStopped()) return VFW_E_NOT_STOPPED;
  HRESULT result = Accept(connector, *type);
  if (SUCCEEDED(result)) result = CompleteConnect(connector);
  if (FAILED(result)) Break();
  return result;
}

HRESULT BasePin::Accept(IPin* partner, const MediaType& type) {
  const HRESULT result = CheckConnect(partner);
  if (FAILED(result)) return result;
  if (CheckMediaType(&type) != S_OK) return VFW_E_TYPE_NOT_ACCEPTED;
  // Set before SetMediaType, whose overrides can thus use partner() already.
  partner_ = partner;
  return SetMediaType(&type);
}

void BasePin::Break() {
  // Overrides still find the partner here, as it is cleared only afterwards.
  BreakConnect();
  partner_ = nullptr;
}

HRESULT BasePin::Disconnect() {
  base::AutoLock hold(*lock_);
  if (!filter_->IsStopped()) return VFW_E_NOT_STOPPED;
  if (!partner_) return S_FALSE;
  Break();
  return S_OK;
}

// The caller receives a reference of its own, or null together with VFW_E_NOT_CONNECTED.
HRESULT BasePin::ConnectedTo(IPin** out) {
  if (!out) return E_POINTER;
  *out = scoped_refptr<IPin>(partner_).Detach();
  return *out ? S_OK : VFW_E_NOT_CONNECTED;
}

HRESULT BasePin::ConnectionMediaType(MediaType* out) {
  if (!out) return E_POINTER;
  if (!partner_) return VFW_E_NOT_CONNECTED;
  std::lock_guard hold(type_mutex_);
  *out = type_;
  return S_OK;
}

HRESULT BasePin::QueryPinInfo(PinInfo* out) {
  if (!out) return E_POINTER;
  out->filter = filter_;
  out->direction = direction_;
  out->name = pin_name_;
  return S_OK;
}

HRESULT BasePin::QueryDirection(PinDirection* out) {
  if (!out) return E_POINTER;
  *out = direction_;
  return S_OK;
}

HRESULT BasePin::QueryId(std::wstring* out) {
  if (!out) return E_POINTER;
  *out = pin_name_;
  return S_OK;
}

HRESULT BasePin::QueryAccept(const MediaType* type) {
  if (!type) return E_POINTER;
  return CheckMediaType(type) == S_OK ? S_OK : S_FALSE;
}

HRESULT BasePin::EnumMediaTypes(IEnumMediaTypes** out) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<TypeEnumerator>(this).Detach();
  return S_OK;
}

}  // namespace base_classes_port
