// The linear fade of one second with which a voice begins.
#pragma once

#include <cstdint>

namespace playcore {

class FadeIn {
 public:
  // The volume of the next block, on the way from 0 to `full_percent`.
  int NextPercent(int frames, int sample_rate, int full_percent = 100) {
    if (elapsed_ms_ >= kDurationMs) return full_percent;
    const int percent = static_cast<int>(elapsed_ms_ * full_percent / kDurationMs);
    elapsed_ms_ += int64_t{frames} * 1000 / sample_rate;
    return percent;
  }

 private:
  static constexpr int kDurationMs = 1000;

  int64_t elapsed_ms_ = 0;
};

}  // namespace playcore
