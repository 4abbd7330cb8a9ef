// The base of every pin: how connections are made and broken.
#pragma once

#include <mutex>

#include "platform/graph/base_filter.h"

namespace base_classes_port {

// Its filter owns it, and references to the pin count on the filter.
//
// Connect, on the output pin, goes through these steps for one type after the
// other until one is accepted:
//
//   own      CheckConnect, CheckMediaType, SetMediaType
//   partner  CheckConnect, CheckMediaType, SetMediaType, CompleteConnect
//   own      CompleteConnect
//
// and calls BreakConnect on a side whose steps fail. All run under the locks of
// the two filters, which must be stopped.
class BasePin : public zenmo::Implements<IPin, IQualityControl> {
 public:
  // `name` is for diagnostics, `pin_name` what QueryPinInfo tells. `result` is
  // left alone.
  BasePin(const char* name, BaseFilter* filter, base::Lock* lock, HRESULT* result,
          const wchar_t* pin_name, PinDirection direction);

  ULONG NonDelegatingAddRef() override { return filter_->AddRef(); }
  ULONG NonDelegatingRelease() override { return filter_->Release(); }

  // S_OK accepts the type, anything else refuses it.
  virtual HRESULT CheckMediaType(const MediaType* type) = 0;
  // The types that the pin offers, by position: E_INVALIDARG below 0,
  // VFW_S_NO_MORE_ITEMS beyond the last one.
  virtual HRESULT GetMediaType(int position, MediaType* out) { return E_UNEXPECTED; }
  // Overrides call it too: it keeps the type.
  virtual HRESULT SetMediaType(const MediaType* type);
  // The base refuses a partner of the same direction.
  virtual HRESULT CheckConnect(IPin* partner);
  virtual HRESULT CompleteConnect(IPin* partner) { return S_OK; }
  virtual HRESULT BreakConnect() { return S_OK; }

  // The filter leaves the stopped state, runs, and stops.
  virtual HRESULT Active() { return S_OK; }
  virtual HRESULT Run(REFERENCE_TIME start) { return S_OK; }
  virtual HRESULT Inactive() { return S_OK; }

  // IPin. BeginFlush and EndFlush are for the derived class.
  HRESULT Connect(IPin* receiver, const MediaType* type) override;
  HRESULT ReceiveConnection(IPin* connector, const MediaType* type) override;
  HRESULT Disconnect() override;
  HRESULT ConnectedTo(IPin** out) override;
  HRESULT ConnectionMediaType(MediaType* out) override;
  HRESULT QueryPinInfo(PinInfo* out) override;
  HRESULT QueryDirection(PinDirection* out) override;
  HRESULT QueryId(std::wstring* out) override;
  HRESULT QueryAccept(const MediaType* type) override;
  HRESULT EnumMediaTypes(IEnumMediaTypes** out) override;
  HRESULT QueryInternalConnections(IPin** pins, ULONG* count) override { return E_NOTIMPL; }
  HRESULT EndOfStream() override { return S_OK; }
  HRESULT NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override {
    return S_OK;
  }

  // IQualityControl
  HRESULT Notify(IBaseFilter* self, Quality quality) override { return E_NOTIMPL; }

  bool IsConnected() const { return partner_ != nullptr; }
  // Null while unconnected.
  IPin* partner() const { return partner_.get(); }
  // The type of the connection. It changes while the filter is stopped, or on
  // the streaming thread: other threads ask ConnectionMediaType, which copies.
  const MediaType& current_type() const { return type_; }
  const std::string& object_name() const { return object_name_; }

 protected:
  BaseFilter* filter() const { return filter_; }
  base::Lock* filter_lock() const { return lock_; }

 private:
  HRESULT TryType(IPin* receiver, const MediaType& type);
  // The steps before the partner is told.
  HRESULT Accept(IPin* partner, const MediaType& type);
  void Break();

  const std::string object_name_;
  const std::wstring pin_name_;
  BaseFilter* const filter_;
  base::Lock* const lock_;
  const PinDirection direction_;
  scoped_refptr<IPin> partner_;
  std::mutex type_mutex_;  // for writers, and for readers on other threads
  MediaType type_;
};

}  // namespace base_classes_port
