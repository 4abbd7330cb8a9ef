// Widens or narrows a stereo signal by weighing its middle against its sides.
#pragma once

#include <algorithm>

namespace dsp {

class StereoWidener {
 public:
  void SetWidth(float width) { width_ = width; }
  void SetMidLevel(float level) { mid_level_ = level; }

  void Process(float* frames, int count) const {
    const float divisor = std::max(width_ + 2, 2.0f);
    const float mid_gain = mid_level_ / divisor;
    const float side_gain = (width_ + 1) / divisor;
    for (float* frame = frames; frame < frames + 2 * count; frame += 2) {
      float mid = (frame[0] + frame[1]) * mid_gain;
      float side = (frame[1] - frame[0]) * side_gain;
      frame[0] = mid - side;
      frame[1] = mid + side;
    }
  }

 private:
  float width_ = 1;
  float mid_level_ = 1;
};

}  // namespace dsp
