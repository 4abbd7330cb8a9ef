// A limiter that sees peaks coming: it holds the signal back by 255 samples
// and lowers the gain before the peak is due.
//
// One channel. No output ever exceeds the threshold in magnitude.
#pragma once

#include <array>
#include <cstdint>

namespace dsp {

class PeakLimiter {
 public:
  // How the gain follows its target. The sums lie just below 1, so the gain
  // rests a little below 1 too.
  struct Constants {
    float target_keep, target_take, gain_keep, gain_rise;
  };
  // Rests at 0.9980.
  static constexpr Constants kCoarse{0.8999f, 0.0999f, 0.9999f, 0.0001f};
  // Rests at 0.9998.
  static constexpr Constants kFine{0.8999901f, 0.0999901f, 0.9999901f, 0.0001001f};

  static constexpr int kDelay = 255;

  explicit PeakLimiter(const Constants& constants = kCoarse, float threshold = 0.9999f)
      : constants_(constants), threshold_(threshold) {}

  void Reset() { *this = PeakLimiter(constants_, threshold_); }

  float Process(float x);

 private:
  static constexpr int kLength = 256;

  // The largest magnitude among the last 256 that were told.
  float TrackPeak(float magnitude);

  Constants constants_;
  float threshold_;
  float gain_ = 1;
  float smoothed_target_ = 1;
  bool in_peak_ = false;
  uint8_t position_ = 0;
  std::array<float, kLength> delay_line_{};
  // A heap of maxima: the children of node i are 2i and 2i + 1, the last 256
  // nodes are the magnitudes themselves.
  std::array<float, 2 * kLength> peaks_{};
};

}  // namespace dsp
