/*
 * Lowers the sample rate by a whole factor and mixes to mono, one block at a time, before handing
 * the result to the next receiver. Nothing is carried over from block to block, so the stepping
 * starts anew at the first frame of each.
 */
#include "playcore/tools/analysis/audio_resampler.h"

#include <algorithm>
#include <cmath>

#include "playcore/tools/analysis/audio_sample.h"

namespace playcore {

// Rounds to the nearest whole number: 44,100 to 11,025 gives 4, and so does 48,000 to 11,025,
// where the ratio is 4.35.
int64_t AudioResampler::Factor(int sample_rate) const {
  return std::llround(static_cast<float>(sample_rate) / static_cast<float>(target_rate_));
}

int AudioResampler::GetRequiredFrames(int sample_rate) {
  // From here on the factor is at least 1, so Receive can divide by it.
  if (sample_rate < target_rate_) return -1;
  // No wish counts as one frame. With a factor of 4, a wish of 1,024 becomes 4,096.
  const int64_t frames = Factor(sample_rate) * std::max(next_frames_, 1);
  return frames <= INT32_MAX ? static_cast<int>(frames) : -1;
}

bool AudioResampler::Receive(IAudioSample* block) {
  const int required = GetRequiredFrames(block->GetSampleRate());
  if (required < 0 || block->GetFrameCount() < required) return false;
  const int64_t factor = Factor(block->GetSampleRate());
  // Rounded up, as frame 0 is always kept: 10 frames at a factor of 4 keep frames 0, 4 and 8.
  const int64_t frames = (block->GetFrameCount() + factor - 1) / factor;
  const auto mono = AudioSample::Create(16, 1, target_rate_, frames);
  if (!mono) return false;

  const int channels = block->GetChannels();
  const int16_t* in = SamplesOf(block);
  int16_t* out = SamplesOf(mono.get());
  for (int64_t i = 0; i < frames; ++i) {
    const int16_t* frame = in + i * factor * channels;
    // The sum is an int, so two loud samples can't overflow. Channels after the second are left
    // out.
    out[i] = channels == 1 ? frame[0] : static_cast<int16_t>((frame[0] + frame[1]) / 2);
  }
  return next_->Receive(mono.get());
}

}  // namespace playcore
