/*
 * Runs interleaved samples through one limiter per channel, sample i through limiter i % channels.
 */
#include "dsp/engine/dynamics/limiter_bank.h"

#include <cstddef>

namespace dsp {

void LimiterBank::Reset() {
  for (AloneLimiter& limiter : limiters_) limiter.Reset();
}

void LimiterBank::Process(float* samples, int frames, int channels) {
  if (channels < 1 || channels > 7) return;
  if (limiters_.size() < static_cast<size_t>(channels)) {
    limiters_.resize(channels);
    // Limiters that were there already start anew too, in step with the added ones.
    Reset();
  }
  for (int i = 0; i < frames * channels; ++i) {
    samples[i] = limiters_[i % channels].Process(samples[i]);
  }
}

}  // namespace dsp
