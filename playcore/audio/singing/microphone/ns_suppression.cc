/*
 * Runs captured frames through WebRTC's noise suppression, which takes blocks of 10 ms at a few
 * native rates. Frames at other rates are first converted to 48 kHz and gathered in resampled_
 * until a whole block can replace the frame's content, so a call may hand back an empty frame and
 * return false.
 */
#include "playcore/audio/singing/microphone/ns_suppression.h"

#include <webrtc/modules/audio_processing/include/audio_processing.h>
#include <webrtc/modules/interface/module_common_types.h>

#include <algorithm>

namespace playcore {
namespace {

using webrtc::AudioProcessing;

constexpr int kResampledRate = 48000;
constexpr int kResampledFrames = kResampledRate / 100;

bool IsNativeRate(int rate) {
  return rate == 8000 || rate == 16000 || rate == 32000 || rate == 48000;
}

}  // namespace

NsSuppression::NsSuppression() : module_(AudioProcessing::Create()) {
  if (!module_) return;
  module_->Initialize();
  module_->noise_suppression()->Enable(true);
}

// Defined here because the header only declares AudioProcessing, and unique_ptr needs the complete
// type to delete it.
NsSuppression::~NsSuppression() = default;

bool NsSuppression::Process(webrtc::AudioFrame* frame, int delay_ms) {
  if (!module_ || !frame) return false;
  if (!IsNativeRate(frame->sample_rate_hz_) && !Resample(frame)) return false;
  if (frame->samples_per_channel_ == 0) return false;
  // Done after resampling, so that the module starts with a native rate: 48,000 for input at
  // 44,100 Hz.
  if (!initialized_) {
    // The module follows later changes of the format by itself.
    const int rate = frame->sample_rate_hz_;
    const auto layout =
        frame->num_channels_ == 2 ? AudioProcessing::kStereo : AudioProcessing::kMono;
    module_->Initialize(rate, rate, rate, layout, layout, layout);
    initialized_ = true;
  }
  module_->set_stream_delay_ms(delay_ms);
  return module_->ProcessStream(frame) == AudioProcessing::kNoError;
}

bool NsSuppression::Resample(webrtc::AudioFrame* frame) {
  const int channels = frame->num_channels_;
  const int frames = static_cast<int>(frame->samples_per_channel_);
  if (!resampler_) resampler_.emplace(channels);
  if (!resampler_->SetRates(frame->sample_rate_hz_, kResampledRate)) return false;

  const int capacity = resampler_->OutputCapacity(frames);
  const size_t gathered = resampled_.size();
  resampled_.resize(gathered + capacity * channels);
  int produced = 0;
  const bool converted = resampler_->ProcessInt16(
      frame->data_, frames, resampled_.data() + gathered, capacity, &produced);
  // Trimmed before the check for failure, so that unused capacity never stays behind as sound.
  resampled_.resize(gathered + produced * channels);
  if (!converted) return false;

  // At 22,050 Hz, 220 frames become about 479, one short of a block, so the first frame comes back
  // empty. The next call has about 958, gives 480 and keeps the rest.
  const int taken = std::ssize(resampled_) >= kResampledFrames * channels ? kResampledFrames : 0;
  std::copy_n(resampled_.begin(), taken * channels, frame->data_);
  resampled_.erase(resampled_.begin(), resampled_.begin() + taken * channels);
  frame->samples_per_channel_ = taken;
  frame->sample_rate_hz_ = kResampledRate;
  return true;
}

}  // namespace playcore
