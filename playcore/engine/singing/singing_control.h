// The sing-along controller: owns the microphone engine and the recorder, follows the
// devices in use, and keeps the last recorded voice. See ISingingControl for what it does.
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "platform/base/waitable_event.h"
#include "playcore/audio/asp_manager.h"
#include "playcore/audio/singing/closable_thread.h"
#include "playcore/audio/singing/microphone/mic_playback.h"
#include "playcore/audio/singing/recorders/i_mix_control.h"
#include "playcore/engine/singing/device_notify.h"
#include "playcore/engine/thread_owner_guard.h"
#include "playcore/include/mix_stream.h"
#include "playcore/include/singing_control.h"

namespace playcore {

// Any thread may call it. Commands become tasks of its thread "Singing Control".
class SingingControl final : private IVolumeCallback, private DeviceNotify::DeviceNotifyCallBack {
 public:
  // `flush` makes the player seek to where it is, so that a file-mode recording learns its
  // place in the song. It may be empty, and `sink` null.
  SingingControl(ISingingControlSink* sink, base::Closure flush);
  ~SingingControl() { Close(); }

  // Carries out the commands so far, ends all threads and lets go of the host; later calls
  // do nothing. Not from a call of the sink or the effects.
  void Close();

  // For the next start of the microphone.
  void SetEffects(IExternalDSPSet* effects);
  void StartMicPlayBack();
  void OnMusicVolumeChanged(int percent);

  void SetInputDevice(const wchar_t* name) { SetDevice(kInput, name); }
  void SetOutputDevice(const wchar_t* name) { SetDevice(kOutput, name); }
  // These four wait for the initialisation. False when that has failed.
  bool EnumInputDevices(IDeviceNameSink* sink) { return EnumDevices(kInput, sink); }
  bool EnumOutputDevices(IDeviceNameSink* sink) { return EnumDevices(kOutput, sink); }
  void GetInputDevice(IDeviceNameSink* sink) { GetDevice(kInput, sink); }
  void GetOutputDevice(IDeviceNameSink* sink) { GetDevice(kOutput, sink); }

  void EnableRealTimeVolumeUpdate(bool on);
  void SetPlaybackMode(int mode);
  void SetVolume(int percent);
  int GetVolume() const { return volume_; }
  void EnableNS(bool on);
  bool IsNSEnabled() const { return ns_; }
  void EnableAEC(bool on);
  bool IsAECEnabled() const { return aec_; }

  void StartRecoder(const wchar_t* path, bool real_time);
  void PauseRecording() { SetRecorderActive(false); }
  void ResumeRecording() { SetRecorderActive(true); }
  void StopRecoder();
  // Waits for the commands so far; in a call of the sink it answers at once.
  bool GetMixStream(IMixStream** out);

 private:
  enum Side { kInput, kOutput };

  // IVolumeCallback
  void OnVolumeLevel(int level) override { sink_->OnVolume(level); }
  // DeviceNotifyCallBack
  void OnDeviceStateChanged(const std::wstring& name, bool active) override;

  void SetDevice(Side side, const wchar_t* name);
  bool EnumDevices(Side side, IDeviceNameSink* sink);
  void GetDevice(Side side, IDeviceNameSink* sink);
  std::optional<std::wstring> DeviceName(Side side, int index) const;
  void SetRecorderActive(bool active);

  // The rest runs on "Singing Control", where there is an engine from the first task to
  // the last.
  void Initialize();
  void Shutdown();
  void StartMicrophone();
  void StopMicPlayBack();
  void ApplyProcessingSwitches();
  // -1 when there is no such device.
  int FindDeviceIndex(const std::wstring& name, Side side) const;
  void ChangeDevice(Side side, const std::wstring& name);
  void FollowDevice(const std::wstring& name, bool active);
  void StartRecording(const std::wstring& path, bool real_time);
  void StopRecording();
  // Detaches and stops the recorder. Null when there is none.
  std::shared_ptr<IMixControl> TakeRecorder();
  template <class Call, class Value>
  void Tell(Call call, Value value) {
    if (sink_) (sink_.get()->*call)(value);
  }
  void TellState(int state) { Tell(&ISingingControlSink::OnStateChanged, state); }

  ThreadOwnerGuard guard_;
  std::atomic<int> volume_{100};
  std::atomic<int> music_volume_{100};
  std::atomic<bool> aec_{false};
  std::atomic<bool> ns_{false};

  // "Singing Control" changes the three below under the lock, other threads read under it.
  base::WaitableEvent initialized_event_{true, false};
  std::mutex devices_lock_;
  std::unique_ptr<MicPlayback> engine_;
  bool initialized_ = false;
  std::array<std::wstring, 2> device_names_;  // by Side

  // These belong to "Singing Control"; the capture thread calls the sink, too.
  const base::Closure flush_;
  scoped_refptr<ASPManager> manager_ = GetASPManager();
  scoped_refptr<ISingingControlSink> sink_;
  scoped_refptr<IExternalDSPSet> effects_;
  scoped_refptr<DeviceNotify> notifier_;
  bool microphone_started_ = false;
  int playback_mode_ = kSoftwareMonitoring;
  std::shared_ptr<IMixControl> mixer_;
  scoped_refptr<IMixStream> last_mix_stream_;

  ClosableThread thread_{"Singing Control"};
};

}  // namespace playcore
