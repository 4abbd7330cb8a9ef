/*
 * Runs a sing-along session on one thread: public calls post tasks, which drive the microphone
 * engine, the recorder and the sink in the order of posting. Initialize() is the first task and
 * signals the event that device queries wait for, and Shutdown() is the last. Those queries read
 * the engine and the device names on the caller's thread, under devices_lock_. A recording begins
 * by connecting one mixer to both the engine and the music side, and ends by keeping its voice for
 * GetMixStream().
 */
#include "playcore/engine/singing/singing_control.h"

#include <utility>
#include <vector>

#include "playcore/audio/singing/last_error.h"
#include "playcore/audio/singing/recorders/file_mix_control.h"
#include "playcore/audio/singing/recorders/mix_control.h"
#include "playcore/engine/mixing/mix_stream.h"
#include "playcore/include/player_config.h"

namespace playcore {

using Sink = ISingingControlSink;

// ---- Beginning and end

SingingControl::SingingControl(ISingingControlSink* sink, base::Closure flush)
    : flush_(std::move(flush)), sink_(sink) {
  // Without a thread nobody else would signal, and device queries would wait forever. They find
  // initialized_ false or engine_ null instead.
  if (!thread_.Post(FROM_HERE, [this] { Initialize(); })) initialized_event_.Signal();
}

void SingingControl::Close() {
  thread_.Close(FROM_HERE, [this] { Shutdown(); });
}

void SingingControl::Initialize() {
  CoInitialize(nullptr);
  notifier_ = zenmo::Make<DeviceNotify>(static_cast<DeviceNotifyCallBack*>(this));
  notifier_->Register();
  {
    std::lock_guard hold(devices_lock_);
    engine_ = MicPlayback::Create();
    initialized_ = engine_->Init(aec_, ns_, /*extra=*/false);
    device_names_ = {DeviceName(kInput, engine_->GetRecordingDevice()).value_or(L""),
                     DeviceName(kOutput, engine_->GetPlayoutDevice()).value_or(L"")};
  }
  engine_->SetVolume(volume_);
  // First, since the host may list the devices in its call.
  initialized_event_.Signal();
  if (initialized_) Tell(&Sink::OnInitialized, engine_->IsMicrophoneFound());
}

void SingingControl::Shutdown() {
  // No device change can be posted after this. It also releases the enumerator, a COM object that
  // has to go before CoUninitialize().
  notifier_->Unregister();
  notifier_ = nullptr;
  CoUninitialize();
  // Not StopRecording(), so the host hears of no state change and no voice is kept. It needs
  // engine_ and manager_, which are therefore released later.
  TakeRecorder();
  std::unique_ptr<MicPlayback> engine;
  {
    std::lock_guard hold(devices_lock_);
    initialized_ = false;
    engine = std::move(engine_);
  }
  engine = nullptr;  // waits for the capture thread, and so not under the lock
  last_mix_stream_ = nullptr;
  effects_ = nullptr;
  // Only after the engine has ended, because its capture thread calls the sink in OnVolumeLevel()
  // without a null check.
  sink_ = nullptr;
  manager_ = nullptr;
}

// ---- The microphone

void SingingControl::SetEffects(IExternalDSPSet* effects) {
  thread_.Post(FROM_HERE,
               [this, held = scoped_refptr<IExternalDSPSet>(effects)] { effects_ = held; });
}

void SingingControl::StartMicPlayBack() {
  thread_.Post(FROM_HERE, [this] { StartMicrophone(); });
}

void SingingControl::StartMicrophone() {
  if (microphone_started_) return;
  ApplyProcessingSwitches();
  // Devices are remembered by name and looked up at each start, since an index shifts when devices
  // come and go: number 2 becomes 1 when number 0 disappears. If the name is not found, the engine
  // keeps the device it has.
  if (const int index = FindDeviceIndex(device_names_[kOutput], kOutput); index >= 0) {
    engine_->SetPlayoutDevice(index);
  }
  if (const int index = FindDeviceIndex(device_names_[kInput], kInput); index >= 0) {
    engine_->SetRecordingDevice(index);
  }
  engine_->SetPlaybackMode(playback_mode_);
  engine_->SetEffectProcessor(effects_.get());
  // On failure microphone_started_ stays false, so a later start tries again.
  if (!engine_->Start()) return Tell(&Sink::OnMicError, LastError());
  microphone_started_ = true;
  TellState(Sink::kMicrophoneStarted);
}

void SingingControl::StopMicPlayBack() {
  engine_->Stop();
  microphone_started_ = false;
  TellState(Sink::kMicrophoneStopped);
}

void SingingControl::EnableRealTimeVolumeUpdate(bool on) {
  IVolumeCallback* const callback = on ? this : nullptr;
  thread_.Post(FROM_HERE, [this, callback] {
    // OnVolumeLevel() uses the sink unchecked, so without a sink the callback is never installed.
    if (sink_) engine_->SetVolumeCallback(callback);
  });
}

void SingingControl::SetPlaybackMode(int mode) {
  thread_.Post(FROM_HERE, [this, mode] {
    playback_mode_ = mode;
    engine_->SetPlaybackMode(mode);
  });
}

void SingingControl::SetVolume(int percent) {
  // Stored at once, so that GetVolume() answers the new value before the task has run. The task
  // reads the field afresh: after quick calls with 30 and 80, both tasks may set 80.
  volume_ = percent;
  thread_.Post(FROM_HERE, [this] { engine_->SetVolume(volume_); });
}

void SingingControl::EnableNS(bool on) {
  ns_ = on;
  thread_.Post(FROM_HERE, [this] { ApplyProcessingSwitches(); });
}

void SingingControl::EnableAEC(bool on) {
  aec_ = on;
  thread_.Post(FROM_HERE, [this] { ApplyProcessingSwitches(); });
}

void SingingControl::ApplyProcessingSwitches() {
  engine_->EnableAEC(aec_);
  engine_->EnableNS(ns_);
  engine_->EnableExtraProcessing(false);
}

// ---- Devices

std::optional<std::wstring> SingingControl::DeviceName(Side side, int index) const {
  return side == kInput ? engine_->GetRecordingDeviceName(index)
                        : engine_->GetPlayoutDeviceName(index);
}

int SingingControl::FindDeviceIndex(const std::wstring& name, Side side) const {
  // The first index without a name ends the list. Of two devices with the same name, the lower
  // index wins.
  for (int index = 0; const auto found = DeviceName(side, index); ++index) {
    if (*found == name) return index;
  }
  return -1;
}

bool SingingControl::EnumDevices(Side side, IDeviceNameSink* sink) {
  initialized_event_.Wait();
  std::vector<std::wstring> names;
  {
    std::lock_guard hold(devices_lock_);
    if (!initialized_ || !sink) return false;
    for (int index = 0; const auto name = DeviceName(side, index); ++index) names.push_back(*name);
  }
  // Called on a copy and outside the lock, since a sink that asks for the selected device from
  // here would lock the mutex a second time.
  for (const std::wstring& name : names) sink->OnDevice(name.c_str());
  return true;
}

void SingingControl::GetDevice(Side side, IDeviceNameSink* sink) {
  initialized_event_.Wait();
  std::wstring name;
  {
    std::lock_guard hold(devices_lock_);
    if (!engine_ || !sink) return;
    name = device_names_[side];
  }
  sink->OnSelectedDevice(name.c_str());
}

void SingingControl::SetDevice(Side side, const wchar_t* name) {
  thread_.Post(FROM_HERE,
               [this, side, name = std::wstring(name ? name : L"")] { ChangeDevice(side, name); });
}

void SingingControl::ChangeDevice(Side side, const std::wstring& name) {
  if (name == device_names_[side]) return;
  // There is no engine error to report, hence the 0. The old device stays selected and keeps
  // running.
  if (FindDeviceIndex(name, side) < 0) return Tell(&Sink::OnMicError, 0);
  {
    // Needed for the write only. This thread reads the names without the lock because no other
    // thread changes them.
    std::lock_guard hold(devices_lock_);
    device_names_[side] = name;
  }
  // The recording ends for good, while the microphone starts again. StopMicPlayBack() has to come
  // before StartMicrophone(), which returns early while microphone_started_ is set.
  StopRecording();
  StopMicPlayBack();
  StartMicrophone();
}

void SingingControl::OnDeviceStateChanged(const std::wstring& name, bool active) {
  thread_.Post(FROM_HERE, [this, name, active] { FollowDevice(name, active); });
}

void SingingControl::FollowDevice(const std::wstring& name, bool active) {
  if (name != device_names_[kInput] && name != device_names_[kOutput]) return;
  StopRecording();
  StopMicPlayBack();
  // The name stays selected, so when the same device turns active again, this method starts the
  // microphone on it.
  if (!active) return TellState(Sink::kDeviceGone);
  StartMicrophone();
}

// ---- Recording

void SingingControl::StartRecoder(const wchar_t* path, bool real_time) {
  thread_.Post(FROM_HERE, [this, path = std::wstring(path ? path : L""), real_time] {
    StartRecording(path, real_time);
  });
}

void SingingControl::StartRecording(const std::wstring& path, bool real_time) {
  StopRecording();
  // Cleared after StopRecording(), which may just have stored the previous voice here.
  last_mix_stream_ = nullptr;
  // Before there is a file, which would stay empty.
  if (!engine_->EnsureCapturing()) return Tell(&Sink::OnRecordError, LastError());

  // Merely posts, because StopRecording() must run on this thread. By then a new recording may
  // have begun, whose own error() is what gets checked.
  const base::Closure on_failure = [this] {
    thread_.Post(FROM_HERE, [this] {
      if (mixer_ && mixer_->error()) StopRecording();  // else that recording has ended
    });
  };
  // Holds its own reference to the manager, so it stays valid after Shutdown() has dropped
  // manager_.
  const auto get_song_time = [manager = manager_] { return manager->GetSongTime(); };
  std::shared_ptr<IMixControl> mixer;
  if (real_time) {
    mixer = MixControl::Create(path, get_song_time, on_failure);
  } else {
    mixer = FileMixControl::Create(path, get_song_time, on_failure);
  }
  if (!mixer) return Tell(&Sink::OnRecordError, LastError());

  mixer_ = std::move(mixer);
  // Set before the mixer is connected, so that the first block is already mixed at the right
  // volume.
  mixer_->SetMusicVolume(music_volume_);
  engine_->SetRecordCallback(mixer_.get());
  manager_->SetRecordSink(mixer_);
  TellState(Sink::kRecordingStarted);
  // The seek has to come after the mixer is connected, or the recording would miss the place in
  // the song that it tells.
  if (!real_time && flush_) flush_();
}

void SingingControl::StopRecoder() {
  thread_.Post(FROM_HERE, [this] { StopRecording(); });
}

void SingingControl::StopRecording() {
  const std::shared_ptr<IMixControl> mixer = TakeRecorder();
  if (!mixer) return;
  if (scoped_refptr<ISourceStream> voice = mixer->GetVoiceStream()) {
    last_mix_stream_ = zenmo::Make<MixStream>(std::move(voice), mixer->GetStartTime(),
                                              mixer->GetPath(), mixer->GetDuration());
  }
  // The host hears of the error first and of the stop afterwards.
  if (mixer->error()) Tell(&Sink::OnRecordError, mixer->error());
  TellState(Sink::kRecordingStopped);
}

std::shared_ptr<IMixControl> SingingControl::TakeRecorder() {
  if (!mixer_) return nullptr;
  // Both suppliers are detached before Stop(), so that neither is given new work for a mixer that
  // is ending.
  engine_->SetRecordCallback(nullptr);
  manager_->SetRecordSink({});
  // Not left to the destructor: the music's thread may still hold a reference.
  mixer_->Stop();
  return std::exchange(mixer_, nullptr);
}

void SingingControl::SetRecorderActive(bool active) {
  thread_.Post(FROM_HERE, [this, active] {
    if (mixer_) mixer_->set_active(active);
  });
}

void SingingControl::OnMusicVolumeChanged(int percent) {
  music_volume_ = percent;
  thread_.Post(FROM_HERE, [this] {
    if (mixer_) mixer_->SetMusicVolume(music_volume_);
  });
}

bool SingingControl::GetMixStream(IMixStream** out) {
  if (!out) return false;
  *out = nullptr;
  base::WaitableEvent answered(true, false);
  const auto answer = [&] {
    *out = scoped_refptr<IMixStream>(last_mix_stream_).Detach();
    answered.Signal();
  };
  // On its own thread a posted answer could not run while this call waits for it. When posting
  // fails, as after Close(), the output stays null and the result is false.
  if (thread_.IsCurrent()) {
    answer();
  } else if (thread_.Post(FROM_HERE, answer)) {
    answered.Wait();
  }
  return *out != nullptr;
}

}  // namespace playcore
