/*
 * Carries the voice from the module's capture thread to its render thread through frames_. A
 * captured block is denoised, scaled and shown to the callbacks before it is queued; the render
 * side takes the oldest frame, fits it to the output's rate and sends it through the effects. The
 * controlling thread reaches both through atomics and three locks, so a setter may wait for a
 * block in progress. Init has to succeed first, since module_ is what the device calls and Start
 * work on.
 */
#include "playcore/audio/singing/microphone/mic_playback_imp.h"

#include <algorithm>
#include <cerrno>

#include "platform/base/strings.h"
#include "platform/sound/capture/mixer_lines.h"
#include "playcore/audio/singing/microphone/mic_level.h"
#include "playcore/common/samples/sample_volume.h"

namespace playcore {
namespace {

using webrtc::AudioFrame;

constexpr int kBits = 16;

// `words` are in lower case.
bool ContainsAny(const std::wstring& name, std::initializer_list<const wchar_t*> words) {
  const std::wstring lower = base::ToLowerASCII(name);
  return std::ranges::any_of(words, [&](auto* word) { return lower.find(word) != lower.npos; });
}

// Switches the card's own path from microphone to output. False without a mixer.
bool MuteMicrophoneLines(bool mute) {
  const std::optional<sound::MixerLines> lines = sound::OpenMixerLines();
  if (!lines) return false;
  for (const sound::MixerLine& line : *lines) {
    if (ContainsAny(line.name, {L"mic", L"pink in"})) line.set_mute(mute);
  }
  return true;
}

bool FailWithoutModule() {
  errno = ENODEV;
  return false;
}

int FramesOf(const AudioFrame& frame) { return static_cast<int>(frame.samples_per_channel_); }

}  // namespace

std::unique_ptr<MicPlayback> MicPlayback::Create() { return std::make_unique<MicPlaybackImp>(); }

// ---- Devices

bool MicPlaybackImp::Init(bool, bool ns, bool) {
  module_ = std::make_unique<sound::AudioDeviceModule>(this);
  ChooseMicrophoneDevice();
  // The output alone decides whether Init succeeds; the result of choosing an input is not looked
  // at. Dropping the module makes later device calls fail as they did before Init.
  if (!SetPlayoutDevice(0)) {
    module_ = nullptr;
    return false;
  }
  if (ns) EnableNS(true);
  return true;
}

void MicPlaybackImp::ChooseMicrophoneDevice() {
  // The names end at the first index without one. "USB Microphone" matches through "mic", because
  // the name is compared in lower case.
  for (int index = 0; const auto name = GetRecordingDeviceName(index); ++index) {
    if (!ContainsAny(*name, {L"麦克风", L"mic", L"audio input"})) continue;
    SetRecordingDevice(index);
    microphone_found_ = true;
    return;
  }
  SetRecordingDevice(0);
  microphone_found_ = false;
}

std::optional<std::wstring> MicPlaybackImp::GetRecordingDeviceName(int index) const {
  return module_ ? module_->RecordingDeviceName(index) : std::nullopt;
}

std::optional<std::wstring> MicPlaybackImp::GetPlayoutDeviceName(int index) const {
  return module_ ? module_->PlayoutDeviceName(index) : std::nullopt;
}

bool MicPlaybackImp::SetRecordingDevice(int index) {
  if (!module_) return false;
  recording_device_ = index;
  return module_->SetRecordingDevice(index);
}

bool MicPlaybackImp::SetPlayoutDevice(int index) {
  if (!module_) return false;
  playout_device_ = index;
  return module_->SetPlayoutDevice(index);
}

bool MicPlaybackImp::Start() {
  if (!module_) return FailWithoutModule();
  if (mode_ == kHardwareMonitoring) MuteMicrophoneLines(false);
  // A flag, because fade_ belongs to the capture thread, which may be running already. It is set
  // before recording starts so that the first block sees it.
  restart_fade_ = true;
  // A half that already runs is left alone. Capture comes first and isn't undone when the output
  // fails.
  return (module_->Recording() || module_->StartRecording()) &&
         (module_->Playing() || module_->StartPlayout());
}

void MicPlaybackImp::Stop() {
  if (!module_) return;
  module_->StopRecording();
  module_->StopPlayout();
  // The card's own path doesn't run through the module, so stopping the module wouldn't silence
  // it. In the other modes SetPlaybackMode has muted it.
  if (mode_ == kHardwareMonitoring) MuteMicrophoneLines(true);
}

bool MicPlaybackImp::EnsureCapturing() {
  if (module_ && module_->Recording()) return true;
  // Playout may still be running without capture; stopping it lets Start renew both.
  Stop();
  return Start();
}

// ---- Settings

bool MicPlaybackImp::EnableNS(bool on) {
  std::lock_guard hold(processing_lock_);
  if (!on) suppressor_.reset();
  // When suppression is already on, the suppressor stays, along with the samples it has gathered.
  if (on && !suppressor_) suppressor_.emplace();
  return true;
}

bool MicPlaybackImp::SetPlaybackMode(int mode) {
  // The mode is kept even without a mixer. Any value but 0 mutes the lines, and any value but 1
  // makes NeedMorePlayData deliver silence.
  mode_ = mode;
  return MuteMicrophoneLines(mode != kHardwareMonitoring);
}

void MicPlaybackImp::SetRecordCallback(IRecordCallback* callback) {
  std::lock_guard hold(callback_lock_);
  record_callback_ = callback;
}

void MicPlaybackImp::SetVolumeCallback(IVolumeCallback* callback) {
  std::lock_guard hold(callback_lock_);
  volume_callback_ = callback;
}

void MicPlaybackImp::SetEffectProcessor(IExternalDSPSet* effects) {
  std::lock_guard hold(effect_lock_);
  effects_ = effects;
  if (effects_) effects_->Flush();  // they may have heard another singer
}

// ---- The capture thread

void MicPlaybackImp::RecordedDataIsAvailable(const int16_t* samples, int frames, int channels,
                                             int sample_rate, int total_delay_ms) {
  if (frames * channels > int{AudioFrame::kMaxDataSizeSamples}) return;
  FrameQueue::Loan loan = frames_.TakeForCapture();
  AudioFrame& frame = loan.front();
  frame.UpdateFrame(/*id=*/1, /*timestamp=*/UINT32_MAX, samples, frames, sample_rate,
                    AudioFrame::kNormalSpeech, AudioFrame::kVadUnknown, channels);
  {
    std::lock_guard hold(processing_lock_);
    // This can change the rate and the length, say from 441 frames at 44,100 Hz to 480 at 48,000,
    // so the steps below read the format from the frame and not from the parameters.
    if (suppressor_) suppressor_->Process(&frame, total_delay_ms);
  }
  // The suppressor has kept the samples until they fill a block. The loan goes back for reuse, and
  // neither the fade nor the callbacks see an empty block.
  if (FramesOf(frame) == 0) return frames_.Recycle(std::move(loan));
  // Volume comes first, so that meter and recorder get the scaled voice. Both steps precede Push,
  // after which the render thread may take the frame.
  ApplyVolume(&frame);
  TellCallbacks(frame);
  frames_.Push(std::move(loan));
}

void MicPlaybackImp::ApplyVolume(AudioFrame* frame) {
  if (restart_fade_.exchange(false)) fade_ = {};
  // The volume is the end point of the fade: 500 ms in, a volume of 80 gives 40 percent.
  const int percent = fade_.NextPercent(FramesOf(*frame), frame->sample_rate_hz_, volume_);
  ApplyVolumePercent(frame->data_, FramesOf(*frame) * frame->num_channels_, percent, kBits);
}

void MicPlaybackImp::TellCallbacks(const AudioFrame& frame) {
  std::lock_guard hold(callback_lock_);
  if (volume_callback_) {
    volume_callback_->OnVolumeLevel(
        MicLevelOfFrame(frame.data_, FramesOf(frame), frame.num_channels_));
  }
  if (record_callback_) {
    record_callback_->RecordData(frame.data_, FramesOf(frame), sizeof(int16_t), frame.num_channels_,
                                 frame.sample_rate_hz_, /*time=*/0);
  }
}

// ---- The render thread

int MicPlaybackImp::NeedMorePlayData(int16_t* samples, int frames, int channels, int sample_rate) {
  // Taken in every mode, so that the queue drains and no old voice is waiting when software
  // monitoring is switched on.
  FrameQueue::Loan loan = frames_.TakeForPlayout();
  // Silence passes resampler and effects too, so that an echo rings on.
  const AudioFrame* frame = loan.empty() ? frames_.silence() : &loan.front();
  int delivered = frames;
  if (frame && frame->num_channels_ == channels && mode_ == kSoftwareMonitoring) {
    delivered = Render(*frame, samples, frames, sample_rate);
    delivered = ApplyEffects(samples, delivered, frames, channels, sample_rate);
  } else {
    std::fill_n(samples, frames * channels, 0);
  }
  // Not earlier, since `frame` may point into the loan. An empty loan adds nothing to the free
  // list.
  frames_.Recycle(std::move(loan));
  return delivered;
}

int MicPlaybackImp::Render(const AudioFrame& frame, int16_t* samples, int room, int sample_rate) {
  if (frame.sample_rate_hz_ == sample_rate) {
    // What exceeds the room is dropped, not kept for the next call.
    const int frames = std::min(FramesOf(frame), room);
    std::copy_n(frame.data_, frames * frame.num_channels_, samples);
    return frames;
  }
  if (!playout_resampler_) playout_resampler_.emplace(frame.num_channels_);
  int produced = 0;
  if (playout_resampler_->SetRates(frame.sample_rate_hz_, sample_rate) &&
      playout_resampler_->ProcessInt16(frame.data_, FramesOf(frame), samples, room, &produced)) {
    return produced;
  }
  std::fill_n(samples, room * frame.num_channels_, 0);
  return room;
}

int MicPlaybackImp::ApplyEffects(int16_t* samples, int frames, int room, int channels,
                                 int sample_rate) {
  const int frame_bytes = channels * kBits / 8;
  int bytes = frames * frame_bytes;
  std::lock_guard hold(effect_lock_);
  if (!effects_ || !effects_->Process(samples, bytes, samples, &bytes, sample_rate, channels, kBits,
                                      /*float_output=*/0)) {
    return frames;
  }
  // The effects may report any size, so it is held between nothing and the room. For 16-bit stereo
  // a frame is 4 bytes: 1,920 bytes make 480 frames.
  return std::clamp(bytes / frame_bytes, 0, room);
}

}  // namespace playcore
