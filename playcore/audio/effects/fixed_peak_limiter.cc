/*
 * Delays one channel by 255 samples and lowers its gain ahead of peaks. While a sample above full
 * scale is in the window, a tree of maxima gives the highest magnitude, and the gain follows a
 * smoothed target down and creeps back slowly.
 */
#include "playcore/audio/effects/fixed_peak_limiter.h"

#include <algorithm>
#include <cstdlib>

namespace playcore {

using fixed_point::kFractionBits;
using fixed_point::kOne;
using fixed_point::Multiply;

namespace {

constexpr int32_t kFullScale = kOne - 1;
constexpr int32_t kTargetKept = 60'391'267;   // 0.8999
constexpr int32_t kTargetTaken = 6'704'176;   // 0.0999
constexpr int32_t kReleaseStep = 6'712;       // 0.0001
constexpr int32_t kReleaseKept = 67'102'154;  // 0.9999

// The gain that brings a magnitude down to full scale.
int32_t GainFor(int32_t magnitude) {
  // Rounds down, so the product can't pass full scale; twice full scale gives 0.5. Callers pass
  // only magnitudes above it, hence no zero.
  return static_cast<int32_t>((int64_t{kFullScale} << kFractionBits) / magnitude);
}

}  // namespace

int32_t FixedPeakLimiter::Process(int32_t sample) {
  const int32_t magnitude = std::abs(sample);
  if (magnitude > kFullScale && !active_) {
    // Stale since the tree last rested. Zeros will do, as what the window holds is within full
    // scale.
    peaks_.fill(0);
    active_ = true;
  }
  int32_t wanted = kOne;
  if (active_) {
    const int32_t peak = FindPeak(magnitude);
    active_ = peak > kFullScale;
    if (active_) wanted = GainFor(peak);
  }

  delayed_[index_] = sample;
  // The next slot is the oldest, written 255 calls ago.
  index_ = (index_ + 1) % kWindow;
  const int32_t delayed = delayed_[index_];

  target_ = Multiply(kTargetTaken, wanted) + Multiply(kTargetKept, target_);
  gain_ = std::min<int64_t>(target_, kReleaseStep + Multiply(kReleaseKept, gain_));
  // Smoothing may not have come down far enough, so the gain drops at once to what this sample
  // needs.
  if (std::abs(Multiply(gain_, delayed)) > kFullScale) gain_ = GainFor(std::abs(delayed));
  return Multiply(gain_, delayed);
}

int32_t FixedPeakLimiter::FindPeak(int32_t magnitude) {
  int node = kWindow + index_;
  peaks_[node] = magnitude;
  // Eight steps to the root; entry 261 is compared with 260 and sets 130.
  for (; node > 1; node /= 2) {
    peaks_[node / 2] = std::max(peaks_[node], peaks_[node ^ 1]);
  }
  return peaks_[1];
}

}  // namespace playcore
