/*
 * Tracks magnitudes as they arrive but applies the smoothed gain to samples 255 calls old, which
 * gives the gain time to fall.
 */
#include "dsp/engine/dynamics/peak_limiter.h"

#include <algorithm>
#include <cmath>

namespace dsp {

float PeakLimiter::TrackPeak(float magnitude) {
  // Climbs from the leaf to the root in eight steps, renewing the maxima on its way.
  for (int node = kLength + position_; node > 1; node /= 2) {
    peaks_[node] = magnitude;
    magnitude = std::max(magnitude, peaks_[node ^ 1]);
  }
  return magnitude;
}

float PeakLimiter::Process(float x) {
  float target = 1;
  float magnitude = std::abs(x);
  if (magnitude > threshold_ && !in_peak_) {
    in_peak_ = true;
    peaks_.fill(0);
  }
  if (in_peak_) {
    float peak = TrackPeak(magnitude);
    in_peak_ = peak > threshold_;
    if (in_peak_) target = threshold_ / peak;
  }

  delay_line_[position_++] = x;
  // The eight-bit position wraps from 255 to 0, so it now marks the oldest sample.
  float due = delay_line_[position_];

  smoothed_target_ = smoothed_target_ * constants_.target_keep + target * constants_.target_take;
  gain_ = std::min(gain_ * constants_.gain_keep + constants_.gain_rise, smoothed_target_);
  // Where the smoothing lags behind, the gain drops at once and recovers from there.
  if (std::abs(gain_ * due) > threshold_) {
    gain_ = threshold_ / std::abs(due);
    return std::copysign(threshold_, due);
  }
  return due * gain_;
}

}  // namespace dsp
