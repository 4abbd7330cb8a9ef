// Tells the sing-along controller of outputs and microphones that come and go.
#pragma once

#include "common/unknown.h"
#include "platform/sound/endpoints/device_enumerator.h"

namespace playcore {

// One thread registers and unregisters.
class DeviceNotify : public zenmo::Implements<IMMNotificationClient> {
 public:
  class DeviceNotifyCallBack {
   public:
    // On the enumerator's thread.
    virtual void OnDeviceStateChanged(const std::wstring& friendly_name, bool active) = 0;

   protected:
    ~DeviceNotifyCallBack() = default;
  };

  explicit DeviceNotify(DeviceNotifyCallBack* callback) : callback_(callback) {}
  ~DeviceNotify() override { Unregister(); }

  // A failure leaves it unregistered.
  void Register();
  // No call is under way after it.
  void Unregister();

  HRESULT OnDeviceStateChanged(const wchar_t* id, DWORD state) override;

 private:
  bool GetFriendlyName(const wchar_t* id, std::wstring* name) const;

  DeviceNotifyCallBack* const callback_;
  scoped_refptr<IMMDeviceEnumerator> enumerator_;  // null unless it is registered
};

}  // namespace playcore
