// A second-order band-pass in fixed point, over one channel.
#pragma once

#include <cstdint>

#include "dsp/engine/bundle/saturate.h"

namespace dsp {

// y = a0 (x - x2) + b2 y2 + b1 y1, in Q30.
struct BandPass {
  int32_t a0, b2, b1;

  struct State {
    int32_t x1, x2, y1, y2;
  };

  int32_t Process(State& s, int32_t x) const {
    int64_t y =
        (a0 * (int64_t{x} - s.x2) >> 30) + (int64_t{b2} * s.y2 >> 30) + (int64_t{b1} * s.y1 >> 30);
    s = {x, s.x1, Saturate32(y), s.y1};
    return s.y1;
  }
};

// The band around a frequency in Hz, for a peak of `decibels`: what cuts is
// wider. `q` is times 100. Good up to half the sample rate.
BandPass DesignBandPass(int rate_index, int frequency, int q, int decibels);

}  // namespace dsp
