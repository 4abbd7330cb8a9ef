/*
 * Hands out reference-counted objects for the endpoint list, the default device and named devices,
 * and from a device the audio client or session manager. A device object is a name with an
 * optional endpoint pointer: without the pointer it still gives its name and the session volume,
 * but no client. The only state that changes after construction is the enumerator's map of
 * watchers, which its mutex guards.
 */
#include "platform/sound/endpoints/device_enumerator.h"

#include <map>
#include <mutex>

#include "common/unknown.h"
#include "platform/sound/capture/device_watcher.h"
#include "platform/sound/endpoints/audio_client.h"
#include "platform/sound/endpoints/audio_session.h"
#include "platform/sound/endpoints/endpoint.h"

namespace sound {
namespace {

template <class Object, class Interface, class... Args>
HRESULT HandOut(Interface** out, Args&&... args) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<Object>(std::forward<Args>(args)...).Detach();
  // Detach has left the new object's one reference with the caller, who must release it.
  return S_OK;
}

class Device : public zenmo::Implements<IMMDevice> {
 public:
  // `endpoint` is null for a device that is none.
  Device(std::wstring name, Endpoint* endpoint) : name_(std::move(name)), endpoint_(endpoint) {}

  HRESULT Activate(REFIID iid, void** out) override {
    if (!out) return E_POINTER;
    *out = nullptr;
    // Comes before the endpoint checks, since the volume belongs to the process: a device without
    // an endpoint, or one that is gone, can still give it.
    if (iid == IAudioSessionManager::kIid) return NewSessionManager()->QueryInterface(iid, out);
    if (iid != IAudioClient::kIid || !endpoint_) return E_NOINTERFACE;
    if (!endpoint_->is_present()) return AUDCLNT_E_DEVICE_INVALIDATED;
    return NewAudioClient(endpoint_)->QueryInterface(iid, out);
  }

  HRESULT GetFriendlyName(std::wstring* out) override {
    if (!out) return E_POINTER;
    *out = name_;
    return S_OK;
  }

 private:
  const std::wstring name_;
  Endpoint* const endpoint_;
};

class Collection : public zenmo::Implements<IMMDeviceCollection> {
 public:
  HRESULT GetCount(ULONG* out) override {
    if (!out) return E_POINTER;
    *out = static_cast<ULONG>(endpoints_.size());
    return S_OK;
  }

  HRESULT Item(ULONG index, IMMDevice** out) override {
    if (index >= endpoints_.size()) return E_INVALIDARG;
    return HandOut<Device>(out, endpoints_[index]->name(), endpoints_[index]);
  }

 private:
  // Taken once, so the count and the indices stay the same for the life of this collection, even
  // if the list grows meanwhile.
  const std::vector<Endpoint*> endpoints_ = GetEndpoints();
};

class Enumerator : public zenmo::Implements<IMMDeviceEnumerator> {
 public:
  HRESULT EnumAudioEndpoints(EDataFlow, DWORD, IMMDeviceCollection** out) override {
    return HandOut<Collection>(out);
  }

  HRESULT GetDefaultAudioEndpoint(EDataFlow, ERole, IMMDevice** out) override {
    return HandOut<Device>(out, DefaultPcmDevice()->name(), nullptr);
  }

  // A device's id is its name, which so outlasts the device.
  HRESULT GetDevice(const wchar_t* id, IMMDevice** out) override {
    return id ? HandOut<Device>(out, id, nullptr) : E_POINTER;
  }

  HRESULT RegisterEndpointNotificationCallback(IMMNotificationClient* client) override {
    if (!client) return E_POINTER;
    std::lock_guard hold(mutex_);
    // A client that is registered already keeps its first watcher, and so doesn't hear each change
    // twice.
    watchers_.try_emplace(client, [client](const std::wstring& name, bool present) {
      client->OnDeviceStateChanged(name.c_str(),
                                   present ? DEVICE_STATE_ACTIVE : DEVICE_STATE_NOTPRESENT);
    });
    return S_OK;
  }

  HRESULT UnregisterEndpointNotificationCallback(IMMNotificationClient* client) override {
    std::lock_guard hold(mutex_);
    // Erasing destroys the watcher while the mutex is held. GetDevice takes no lock, so that a
    // client can call it from a notification even then.
    return watchers_.erase(client) ? S_OK : E_INVALIDARG;
  }

 private:
  std::mutex mutex_;
  std::map<IMMNotificationClient*, DeviceWatcher> watchers_;
};

}  // namespace
}  // namespace sound

HRESULT CreateDeviceEnumerator(IUnknown* outer, REFIID iid, void** out) {
  if (outer) return CLASS_E_NOAGGREGATION;
  return zenmo::Make<sound::Enumerator>()->QueryInterface(iid, out);
}
