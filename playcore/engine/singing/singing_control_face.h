// The player object's face for sing-along: makes the controller on demand, and forwards to it.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

#include "common/unknown.h"
#include "platform/base/callback.h"
#include "playcore/include/singing_control.h"

namespace playcore {

class SingingControl;

// Any thread may call it, also while another one destroys the controller.
class SingingControlFace final : public zenmo::Implements<ISingingControl> {
 public:
  // `music_volume` answers the player's volume. `flush` is handed to each controller.
  SingingControlFace(IUnknown* player, std::function<int()> music_volume, base::Closure flush);

  // The player tells of each change.
  void OnMusicVolumeChanged(int percent);

  void CreateSingingControl(ISingingControlSink* sink, IExternalDSPSet* effects) override;
  void DestroySingingControl() override;
  void SetInputDevice(const wchar_t* name) override;
  void EnumInputDevices(IDeviceNameSink* sink) override;
  void SetOutputDevice(const wchar_t* name) override;
  void EnumOutputDevices(IDeviceNameSink* sink) override;
  void GetInputDevice(IDeviceNameSink* sink) override;
  void GetOutputDevice(IDeviceNameSink* sink) override;
  void EnableRealTimeVolumeUpdate(int enable) override;
  void StartRecoder(const wchar_t* path, int real_time) override;
  void PauseRecording() override;
  void ResumeRecording() override;
  void StopRecoder() override;
  void SetPlaybackMode(int mode) override;
  int GetPlaybackMode() override { return playback_mode_; }
  void SetVolume(int volume) override;
  int GetVolume() override;
  void EnableNS(int enable) override;
  bool IsNSEnabled() override;
  void EnableAEC(int enable) override;
  bool IsAECEnabled() override;
  bool GetMixStream(IMixStream** out) override;

 private:
  // Null when there is none. The reference keeps it for the length of a call.
  std::shared_ptr<SingingControl> Current();

  const std::function<int()> music_volume_;
  const base::Closure flush_;
  std::atomic<int> playback_mode_{0};
  std::mutex mutex_;
  std::shared_ptr<SingingControl> control_;
};

}  // namespace playcore
