/*
 * Stands between the host and a SingingControl that exists only from CreateSingingControl() to
 * DestroySingingControl(). Each forwarding call takes its own reference through Current() and
 * works on that without the lock, so it may overlap with the destruction. With no controller,
 * commands do nothing and queries answer with a default.
 */
#include "playcore/engine/singing/singing_control_face.h"

#include <utility>

#include "playcore/engine/singing/singing_control.h"

namespace playcore {

SingingControlFace::SingingControlFace(IUnknown* player, std::function<int()> music_volume,
                                       base::Closure flush)
    : ImplementsOn(player), music_volume_(std::move(music_volume)), flush_(std::move(flush)) {}

// The copy keeps the controller alive for the length of the caller's statement, even if
// DestroySingingControl() runs meanwhile. A closed controller ignores further commands.
std::shared_ptr<SingingControl> SingingControlFace::Current() {
  std::lock_guard hold(mutex_);
  return control_;
}

void SingingControlFace::CreateSingingControl(ISingingControlSink* sink, IExternalDSPSet* effects) {
  // The sink may call back at once: the lock lets it wait until the controller is set up.
  std::lock_guard hold(mutex_);
  // A second call changes nothing, not even the sink or the effects, until the controller has been
  // destroyed.
  if (control_) return;
  control_ = std::make_shared<SingingControl>(sink, flush_);
  // Volume and effects are posted ahead of the start, because StartMicrophone() hands the engine
  // the effects it finds at that moment.
  control_->OnMusicVolumeChanged(music_volume_());
  control_->SetEffects(effects);
  control_->StartMicPlayBack();
}

void SingingControlFace::DestroySingingControl() {
  std::shared_ptr<SingingControl> control;
  {
    std::lock_guard hold(mutex_);
    // Leaves control_ null, so a second call finds nothing to close. Close() follows outside the
    // lock: it waits for tasks whose sink calls may come back through Current(), which needs the
    // same mutex.
    control = std::move(control_);
  }
  // Not left to the last reference, which one of its own threads may hold.
  if (control) control->Close();
}

void SingingControlFace::OnMusicVolumeChanged(int percent) {
  if (const auto control = Current()) control->OnMusicVolumeChanged(percent);
}

void SingingControlFace::SetInputDevice(const wchar_t* name) {
  if (const auto control = Current()) control->SetInputDevice(name);
}

void SingingControlFace::EnumInputDevices(IDeviceNameSink* sink) {
  if (const auto control = Current()) control->EnumInputDevices(sink);
}

void SingingControlFace::SetOutputDevice(const wchar_t* name) {
  if (const auto control = Current()) control->SetOutputDevice(name);
}

void SingingControlFace::EnumOutputDevices(IDeviceNameSink* sink) {
  if (const auto control = Current()) control->EnumOutputDevices(sink);
}

void SingingControlFace::GetInputDevice(IDeviceNameSink* sink) {
  if (const auto control = Current()) control->GetInputDevice(sink);
}

void SingingControlFace::GetOutputDevice(IDeviceNameSink* sink) {
  if (const auto control = Current()) control->GetOutputDevice(sink);
}

void SingingControlFace::EnableRealTimeVolumeUpdate(int enable) {
  // Switches arrive as integers, and any value but zero means on.
  if (const auto control = Current()) control->EnableRealTimeVolumeUpdate(enable != 0);
}

void SingingControlFace::StartRecoder(const wchar_t* path, int real_time) {
  if (const auto control = Current()) control->StartRecoder(path, real_time != 0);
}

void SingingControlFace::PauseRecording() {
  if (const auto control = Current()) control->PauseRecording();
}

void SingingControlFace::ResumeRecording() {
  if (const auto control = Current()) control->ResumeRecording();
}

void SingingControlFace::StopRecoder() {
  if (const auto control = Current()) control->StopRecoder();
}

void SingingControlFace::SetPlaybackMode(int mode) {
  playback_mode_ = mode;
  // A mode outside this range does not reach the controller, which passes on what it gets
  // unchecked.
  if (mode < kNoMonitoring || mode > kSoftwareMonitoring) return;
  if (const auto control = Current()) control->SetPlaybackMode(mode);
}

void SingingControlFace::SetVolume(int volume) {
  if (const auto control = Current()) control->SetVolume(volume);
}

int SingingControlFace::GetVolume() {
  const auto control = Current();
  // The same 100 with which a new controller starts.
  return control ? control->GetVolume() : 100;
}

void SingingControlFace::EnableNS(int enable) {
  if (const auto control = Current()) control->EnableNS(enable != 0);
}

bool SingingControlFace::IsNSEnabled() {
  const auto control = Current();
  return control && control->IsNSEnabled();
}

void SingingControlFace::EnableAEC(int enable) {
  if (const auto control = Current()) control->EnableAEC(enable != 0);
}

bool SingingControlFace::IsAECEnabled() {
  const auto control = Current();
  return control && control->IsAECEnabled();
}

bool SingingControlFace::GetMixStream(IMixStream** out) {
  const auto control = Current();
  // Without a controller the result is false and the output is not touched, whereas the controller
  // itself first sets it to null.
  return control && control->GetMixStream(out);
}

}  // namespace playcore
