// Takes a constant offset out of both channels, slowly.
#pragma once

#include <algorithm>
#include <cstdint>

#include "dsp/engine/bundle/saturate.h"

namespace dsp {

class DcRemoval {
 public:
  // Stereo in place.
  void Process(int16_t* samples, int frames) {
    for (int i = 0; i < 2 * frames; ++i) {
      int32_t& offset = offsets_[i % 2];
      samples[i] = Saturate16(samples[i] - (offset >> 16));
      if (samples[i] < 0) {
        offset -= kStep;
      } else {
        offset = std::min(offset, INT32_MAX - kStep) + kStep;  // can't wrap
      }
    }
  }

 private:
  static constexpr int32_t kStep = 512;

  int32_t offsets_[2] = {0, 0};  // times 2^16
};

}  // namespace dsp
