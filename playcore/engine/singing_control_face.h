// The player object's face for sing-along, which isn't there yet.
#pragma once

#include "common/unknown.h"
#include "playcore/include/singing_control.h"

namespace playcore {

// Does next to nothing: its setters, recording calls and device queries return at once, and no
// sink is ever called back. Its one piece of state is the playback mode, kept as given, with no
// range check and no lock.
class SingingControlFace final : public zenmo::Implements<ISingingControl> {
 public:
  using ImplementsOn::ImplementsOn;

  void CreateSingingControl(IUnknown*) override {}
  void DestroySingingControl() override {}
  void SetInputDevice(const wchar_t*) override {}
  void EnumInputDevices(IDeviceNameSink*) override {}
  void SetOutputDevice(const wchar_t*) override {}
  void EnumOutputDevices(IDeviceNameSink*) override {}
  void GetInputDevice(IDeviceNameSink*) override {}
  void GetOutputDevice(IDeviceNameSink*) override {}
  void EnableRealTimeVolumeUpdate(int) override {}
  void StartRecoder(const wchar_t*, int) override {}
  void PauseRecording() override {}
  void ResumeRecording() override {}
  void StopRecoder() override {}
  void SetPlaybackMode(int mode) override { playback_mode_ = mode; }
  int GetPlaybackMode() override { return playback_mode_; }
  void SetVolume(int) override {}
  // The same whatever SetVolume was given, since that call keeps nothing.
  int GetVolume() override { return 100; }
  void EnableNS(int) override {}
  bool IsNSEnabled() override { return false; }
  void EnableAEC(int) override {}
  bool IsAECEnabled() override { return false; }
  // False comes without a write to the out pointer, so a caller must look at the result first.
  bool GetMixStream(IMixStream**) override { return false; }

 private:
  // GetPlaybackMode answers 0 until the first SetPlaybackMode.
  int playback_mode_ = 0;
};

}  // namespace playcore
