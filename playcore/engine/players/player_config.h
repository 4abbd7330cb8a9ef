// The player object's face for devices, fades and settings.
#pragma once

#include "common/unknown.h"
#include "playcore/engine/control/async_playback_control.h"
#include "playcore/include/player_config.h"

namespace playcore {

// A part of the player. Its calls come from the host's thread, and none waits
// for the player's.
class PlayerConfig final : public zenmo::Implements<IPlayerConfig2> {
 public:
  PlayerConfig(IUnknown* player, AsyncPlaybackControl* engine)
      : ImplementsOn(player), engine_(engine) {}

  void SetOutputFlag(uint8_t) override {}
  void EnumOutputDevices(IDeviceNameSink* sink) override;
  void GetOutputDeviceName(IDeviceNameSink* sink) override;
  void GetOutputOptions(GUID* video_renderer, int* kind) override;
  bool SetDataFolder(const wchar_t* path) override;
  void Reserved8(int) override {}
  void Reserved9(int) override {}
  bool SelectOutputDevice(const wchar_t* name) override;
  void SetOutputOptions(const GUID* video_renderer, int kind) override;
  void SetFadingDuration(int fade_in, int fade_out) override;
  void EnableAudioFading(int enable) override;
  void SetProxy(const wchar_t* address, int type, uint8_t enabled) override;
  void SetExtraOption(uint8_t enabled) override;
  void SetRetryLimit(int limit) override;

 private:
  AsyncPlaybackControl* const engine_;
};

}  // namespace playcore
