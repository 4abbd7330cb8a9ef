/*
 * Subscribes to the system's endpoint notifications and passes state changes on under the device's
 * friendly name, looked up through the same enumerator.
 */
#include "playcore/engine/singing/device_notify.h"

namespace playcore {

void DeviceNotify::Register() {
  if (enumerator_) return;
  if (FAILED(CoCreateInstance(CLSID_MMDeviceEnumerator, nullptr, IMMDeviceEnumerator::kIid,
                              enumerator_.ReceiveVoid())) ||
      FAILED(enumerator_->RegisterEndpointNotificationCallback(this))) {
    // Also reached when only the registration failed. Unregister() takes a non-null enumerator as
    // a sign of being registered.
    enumerator_ = nullptr;
  }
}

void DeviceNotify::Unregister() {
  if (!enumerator_) return;
  enumerator_->UnregisterEndpointNotificationCallback(this);
  enumerator_ = nullptr;
}

HRESULT DeviceNotify::OnDeviceStateChanged(const wchar_t* id, DWORD state) {
  std::wstring name;
  if (GetFriendlyName(id, &name)) {
    // Every state but active, such as unplugged or disabled, is reported as inactive.
    callback_->OnDeviceStateChanged(name, state == DEVICE_STATE_ACTIVE);
  }
  return S_OK;
}

bool DeviceNotify::GetFriendlyName(const wchar_t* id, std::wstring* name) const {
  scoped_refptr<IMMDevice> device;
  return SUCCEEDED(enumerator_->GetDevice(id, device.Receive())) &&
         SUCCEEDED(device->GetFriendlyName(name));
}

}  // namespace playcore
