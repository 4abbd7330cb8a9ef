// The attributes of media types and samples.
#pragma once

#include <algorithm>
#include <map>
#include <variant>
#include <vector>

#include "common/unknown.h"
#include "platform/video/media_foundation/media_foundation.h"

namespace video {

// An object with an interface that derives from IMFAttributes.
template <class Interface>
class AttributeStore : public zenmo::Implements<Interface> {
 public:
  // The type of the out pointer selects which kind of value is wanted, and nothing is converted: a
  // number stored with SetUINT32 and read with GetUINT64 gives MF_E_INVALIDTYPE.
  HRESULT GetUINT32(const GUID& key, uint32_t* out) override { return Get(key, out); }
  HRESULT GetUINT64(const GUID& key, uint64_t* out) override { return Get(key, out); }
  HRESULT GetGUID(const GUID& key, GUID* out) override { return Get(key, out); }
  HRESULT GetBlob(const GUID& key, void* buffer, uint32_t size, uint32_t* length) override {
    if (!buffer || !length) return E_POINTER;
    Blob blob;
    const HRESULT result = Get(key, &blob);
    if (FAILED(result)) return result;
    *length = static_cast<uint32_t>(blob.size());
    // The length has already been written, so a caller with too small a buffer learns the size it
    // needs. The buffer itself is left alone.
    if (size < blob.size()) return MF_E_BUFFERTOOSMALL;
    std::copy(blob.begin(), blob.end(), static_cast<BYTE*>(buffer));
    return S_OK;
  }
  HRESULT GetUnknown(const GUID& key, REFIID iid, void** out) override {
    Object object;
    const HRESULT result = Get(key, &object);
    // The object is not null, because SetUnknown refuses null.
    return FAILED(result) ? result : object->QueryInterface(iid, out);
  }

  HRESULT SetUINT32(const GUID& key, uint32_t value) override { return Set(key, value); }
  HRESULT SetUINT64(const GUID& key, uint64_t value) override { return Set(key, value); }
  HRESULT SetGUID(const GUID& key, const GUID& value) override { return Set(key, value); }
  HRESULT SetBlob(const GUID& key, const void* data, uint32_t size) override {
    const auto* bytes = static_cast<const BYTE*>(data);
    // Copies the bytes, so the caller's data need only last for the call.
    return Set(key, Blob(bytes, bytes + size));
  }
  HRESULT SetUnknown(const GUID& key, IUnknown* object) override {
    return object ? Set(key, Object(object)) : E_POINTER;
  }

  HRESULT DeleteAllItems() override {
    items_.clear();
    return S_OK;
  }
  HRESULT CopyAllItems(IMFAttributes* target) override {
    if (!target) return E_POINTER;
    // The target loses what it had and must be another object, since it is emptied before the
    // items are read.
    target->DeleteAllItems();
    for (const auto& [key, value] : items_) {
      // A value has one type, so one of these tests succeeds for each item. The public setters are
      // used because the target may be another implementation. Objects are shared with the target.
      if (auto* number = std::get_if<uint32_t>(&value)) target->SetUINT32(key, *number);
      if (auto* number = std::get_if<uint64_t>(&value)) target->SetUINT64(key, *number);
      if (auto* id = std::get_if<GUID>(&value)) target->SetGUID(key, *id);
      if (auto* object = std::get_if<Object>(&value)) target->SetUnknown(key, object->get());
      if (auto* blob = std::get_if<Blob>(&value)) {
        target->SetBlob(key, blob->data(), static_cast<uint32_t>(blob->size()));
      }
    }
    return S_OK;
  }

 private:
  using Blob = std::vector<BYTE>;
  using Object = scoped_refptr<IUnknown>;

  // On failure the out value stays untouched, so callers can preset a default.
  template <class T>
  HRESULT Get(const GUID& key, T* out) const {
    if (!out) return E_POINTER;
    const auto item = items_.find(key);
    if (item == items_.end()) return MF_E_ATTRIBUTENOTFOUND;
    const T* value = std::get_if<T>(&item->second);
    if (!value) return MF_E_INVALIDTYPE;
    *out = *value;
    return S_OK;
  }
  template <class T>
  HRESULT Set(const GUID& key, T value) {
    // Creates the item or replaces it, whatever type it had before: a key set as a number and then
    // as a GUID holds just the GUID. Naming T keeps the variant from choosing a type by
    // conversion.
    items_[key].template emplace<T>(std::move(value));
    return S_OK;
  }

  // The map needs an ordering of GUIDs. Nothing here locks, so threads sharing an object must take
  // turns.
  std::map<GUID, std::variant<uint32_t, uint64_t, GUID, Blob, Object>> items_;
};

}  // namespace video
