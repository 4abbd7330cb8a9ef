/*
 * Keeps the chosen output as an index into the device list, which doesn't change once made, so the
 * index stays good.
 */
#include "playcore/engine/devices/output_device_config.h"

#include "platform/base/at_exit.h"
#include "playcore/engine/devices/audio_output_device_list.h"

namespace playcore {

OutputDeviceConfig* OutputDeviceConfig::GetInstance() {
  return base::LazyInstance<OutputDeviceConfig>::Get();
}

bool OutputDeviceConfig::SelectDeviceByName(std::wstring_view name) {
  const AudioOutputDeviceList* devices = AudioOutputDeviceList::GetInstance();
  for (int i = 0; i < devices->count(); ++i) {
    // Of several devices with the same name the first is taken.
    if (devices->GetName(i) != name) continue;
    selected_audio_device_ = i;
    return true;
  }
  return false;
}

void OutputDeviceConfig::SelectDeviceByIndex(int index) {
  // With 3 devices, both 3 and -1 select 0.
  const bool listed = index >= 0 && index < AudioOutputDeviceList::GetInstance()->count();
  selected_audio_device_ = listed ? index : 0;
}

std::wstring OutputDeviceConfig::GetSelectedDeviceName() const {
  return AudioOutputDeviceList::GetInstance()->GetName(selected_audio_device_);
}

}  // namespace playcore
