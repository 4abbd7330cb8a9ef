// Keeps one channel of fixed-point samples within full scale. It looks 255
// samples ahead, so the gain has fallen when a peak arrives, and delays the
// sound by as many.
#pragma once

#include <array>
#include <cstdint>

#include "playcore/audio/effects/fixed_point.h"

namespace playcore {

// Belongs to the audio thread.
class FixedPeakLimiter {
 public:
  static constexpr int kDelay = 255;

  // Silence in the delay line and unity gain.
  void Reset() { *this = {}; }
  int32_t Process(int32_t sample);

 private:
  static constexpr int kWindow = kDelay + 1;

  int32_t FindPeak(int32_t magnitude);

  int32_t gain_ = fixed_point::kOne;
  int32_t target_ = fixed_point::kOne;  // smoothed
  int index_ = 0;
  // From a peak above full scale until it has left the window.
  bool active_ = false;
  std::array<int32_t, kWindow> delayed_{};
  // A tree of maxima: the window's magnitudes are the second half, and the
  // parent of entries 2n and 2n + 1 is entry n. Valid while active.
  std::array<int32_t, 2 * kWindow> peaks_{};
};

}  // namespace playcore
