// Raises what lies above 8000 Hz by 1 to 15 dB: a first-order shelf.
#pragma once

#include <cstdint>

#include "dsp/engine/bundle/bundle_memory.h"

namespace dsp {

class TrebleBoost {
 public:
  // y = a0 x + a1 x1 + b1 / 2^15 y1; the output is y / 2^(15 - shift).
  struct Coefficients {
    int16_t a1, a0, b1, shift;
  };
  // Rate indices from 4 (22050 Hz), 1 to 15 dB.
  static Coefficients Design(int rate_index, int decibels);

  explicit TrebleBoost(BundleMemory& memory)
      : state_(memory.persistent.Take<State>(2)),
        coefficients_(memory.coefficients.Take<Coefficients>()) {}

  // 0 dB and rates below 22050 Hz switch it off.
  void Configure(int rate_index, int decibels);

  // Stereo in place.
  void Process(int16_t* samples, int frames);

 private:
  struct State {
    int32_t x1, y1;
  };

  State* state_;  // left and right
  Coefficients* coefficients_;
  bool on_ = false;
};

}  // namespace dsp
