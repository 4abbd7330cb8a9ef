/*
 * Serves hosts that know output devices by index. Names and count come from the device list of the
 * process and the choice from OutputDeviceConfig, while the engine of this player is needed only
 * to move sound that is already playing. A null buffer asks for the size instead of the content.
 */
#include "playcore/engine/players/older_faces.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "playcore/engine/devices/audio_output_device_list.h"
#include "playcore/engine/devices/output_device_config.h"

namespace playcore {

int OlderPlayerConfig::GetOutputDeviceIndices(int* indices, int max) {
  if (max < 0) return -1;
  const int devices = AudioOutputDeviceList::GetInstance()->count();
  if (!indices) return devices;
  const int count = std::min(devices, max);
  // With 6 devices and a max of 4 this writes 0 to 3 and answers 4.
  std::iota(indices, indices + count, 0);
  return count;
}

int OlderPlayerConfig::GetOutputDeviceNameByIndex(int index, wchar_t* buffer, int max_chars) {
  const AudioOutputDeviceList* devices = AudioOutputDeviceList::GetInstance();
  if (index < 0 || index >= devices->count() || max_chars < 0) return -1;
  const std::wstring& name = devices->GetName(index);
  // Counts the closing null: a device named "Speaker" needs 8.
  const int needed = static_cast<int>(name.size()) + 1;
  if (!buffer) return needed;
  const int count = std::min(needed, max_chars);
  std::copy_n(name.c_str(), count, buffer);
  return count * sizeof(wchar_t);
}

int OlderPlayerConfig::Reserved5(int, void* eight_zero_bytes, int) {
  if (eight_zero_bytes) std::memset(eight_zero_bytes, 0, 8);
  return 1;
}

void OlderPlayerConfig::GetSelectedOutputDevice(int* index, int* kind) {
  if (index) *index = OutputDeviceConfig::GetInstance()->selected_audio_device();
  if (kind) *kind = 0;
}

bool OlderPlayerConfig::SelectOutputDeviceByIndex(int index, int) {
  OutputDeviceConfig* output = OutputDeviceConfig::GetInstance();
  // Choosing the current device again must not interrupt the sound.
  if (index == output->selected_audio_device()) return true;
  output->SelectDeviceByIndex(index);
  // Comes after the choice is stored, since a renderer that is set up anew follows it.
  core_->engine().ResetPlayingAudioRenderer();
  return true;
}

}  // namespace playcore
