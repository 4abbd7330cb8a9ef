/*
 * Glides a gain towards its target while applying it to samples, and mixes two streams that way.
 * RampTo sets target and step; Apply moves the gain on and comes to rest once less than a step is
 * left.
 */
#include "dsp/engine/bundle/soft_mixer_gain.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "dsp/engine/bundle/saturate.h"

namespace dsp {
namespace {

constexpr int kRampMs = 100;

// About 2^30 * 8000 / rate, by rate index.
constexpr int32_t kRampScale[] = {1073741824, 779132389, 715827882, 536870912, 389566194,
                                  357913941,  268435456, 194783097, 178956971};

}  // namespace

void SoftMixerGain::Scale(int32_t current, int32_t target) {
  uint32_t larger = std::max(current, target);
  // A gain of 65534 needs 16 bits, so the shift is 1: Apply doubles the sample and multiplies by
  // 32767.
  shift_ = std::max(0, static_cast<int>(std::bit_width(larger)) - 15);
  current_ = current << (16 - shift_);
  target_ = target << (16 - shift_);
}

void SoftMixerGain::RampTo(int32_t gain, int rate_index, int channels) {
  Scale(current(), gain);
  int32_t distance = std::abs(target() - current());
  int32_t pace = distance ? kRampMs * kUnity / distance : 0;
  if (pace == 0) {
    Scale(gain, gain);  // there already, or too far to glide
    step_ = 1;
  } else {
    // From 32767 to 16383 at 44100 Hz, pace is 199 and the step 978809: 1097 groups of four, about
    // 4388 samples.
    step_ = std::max(1, (kRampScale[rate_index] >> (channels - 1)) / pace);
  }
}

void SoftMixerGain::Apply(int16_t* samples, int count, int stride) {
  if (RestsAt(kUnity)) return;
  for (int i = 0; i < count; ++i) {
    // Groups of four share a gain; an odd rest comes first.
    if (i == 0 || (count - i) % 4 == 0) {
      current_ += std::clamp(target_ - current_, -step_, step_);
    }
    int16_t& sample = samples[i * stride];
    sample = static_cast<int16_t>(Saturate16(sample << shift_) * (current_ >> 16) >> 15);
  }
  // Rescaling for the target alone drops a shift that only the old, louder gain needed.
  if (std::abs(target_ - current_) < step_) Scale(target(), target());
}

void MixStreams(SoftMixerGain& wet_gain, int16_t* wet, SoftMixerGain& dry_gain, int16_t* samples,
                int count) {
  wet_gain.Apply(wet, count);
  dry_gain.Apply(samples, count);
  std::transform(wet, wet + count, samples, samples,
                 [](int16_t a, int16_t b) { return Saturate16(a + b); });
}

}  // namespace dsp
