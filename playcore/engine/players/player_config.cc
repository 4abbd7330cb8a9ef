/*
 * Gives a host its devices by name and stores its wishes. Device, video output, proxy, data folder
 * and retry limit go into objects shared by the whole process; fades go to the engine of this
 * player alone. Choosing another device does both: it stores the choice and then has this engine
 * renew its renderer.
 */
#include "playcore/engine/players/player_config.h"

#include "playcore/common/player_settings.h"
#include "playcore/engine/devices/audio_output_device_list.h"
#include "playcore/engine/devices/output_device_config.h"

namespace playcore {

void PlayerConfig::EnumOutputDevices(IDeviceNameSink* sink) {
  if (!sink) return;
  const AudioOutputDeviceList* devices = AudioOutputDeviceList::GetInstance();
  for (int i = 0; i < devices->count(); ++i) sink->OnDevice(devices->GetName(i).c_str());
}

void PlayerConfig::GetOutputDeviceName(IDeviceNameSink* sink) {
  if (!sink) return;
  // The name is a temporary string, so the sink has to copy it before it returns.
  sink->OnSelectedDevice(OutputDeviceConfig::GetInstance()->GetSelectedDeviceName().c_str());
}

bool PlayerConfig::SelectOutputDevice(const wchar_t* name) {
  OutputDeviceConfig* config = OutputDeviceConfig::GetInstance();
  if (!name) return false;
  // Already chosen: the sound goes on without a break.
  if (config->GetSelectedDeviceName() == name) return true;
  if (!config->SelectDeviceByName(name)) return false;
  // Reached only when the choice has changed. An unknown name has left both choice and renderer
  // alone.
  engine_->ResetPlayingAudioRenderer();
  return true;
}

void PlayerConfig::GetOutputOptions(GUID* video_renderer, int* kind) {
  // One copy for both answers, so that renderer and kind belong together.
  const OutputDeviceConfig::VideoOutput output = OutputDeviceConfig::GetInstance()->video_output();
  if (video_renderer) *video_renderer = output.renderer;
  if (kind) *kind = output.kind;
}

void PlayerConfig::SetOutputOptions(const GUID* video_renderer, int kind) {
  // Kinds run from 0 to 2. Other values, or no renderer, keep the old setting without a word.
  if (!video_renderer || kind < 0 || kind > 2) return;
  OutputDeviceConfig::GetInstance()->set_video_output({*video_renderer, kind});
}

bool PlayerConfig::SetDataFolder(const wchar_t* path) {
  const std::wstring folder = path ? path : L"";
  PlayerSettings::GetInstance()->SetDataFolder(folder);
  // Tells whether the folder is the default one, not whether storing it worked.
  return folder == GetDefaultDataFolder();
}

void PlayerConfig::SetFadingDuration(int fade_in, int fade_out) {
  engine_->SetFadingDuration(fade_in, fade_out);
}

void PlayerConfig::EnableAudioFading(int enable) { engine_->EnableAudioFading(enable != 0); }

void PlayerConfig::SetProxy(const wchar_t* address, int type, uint8_t enabled) {
  // A null address is stored as an empty one, and a flag of 5 counts as on.
  PlayerSettings::GetInstance()->SetProxy({address ? address : L"", type, enabled != 0});
}

void PlayerConfig::SetExtraOption(uint8_t enabled) {
  PlayerSettings::GetInstance()->SetCustomPresenter(enabled != 0);
}

void PlayerConfig::SetRetryLimit(int limit) { PlayerSettings::GetInstance()->SetRetryLimit(limit); }

}  // namespace playcore
