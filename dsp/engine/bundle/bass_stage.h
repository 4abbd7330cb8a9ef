// Raises the band around a low frequency, as far as peaks allow.
//
// The band is taken from the sum of both channels and mixed back into each.
// Its gain grows slowly towards a maximum and falls fast while the mixture
// exceeds full scale.
#pragma once

#include <cstdint>

#include "dsp/engine/bundle/bundle_memory.h"
#include "dsp/engine/bundle/stage_fade.h"

namespace dsp {

class BassStage {
 public:
  struct Params {
    bool on;
    int rate_index;
    int effect_level;  // dB, 0 to 15
    int centre_index;  // 55, 66, 78 or 90 Hz
    bool high_pass;    // raises the boost by 3 dB
  };

  // A band-pass in Q30: y = a0 (x - x2) + b1 y1 + b2 y2.
  struct Coefficients {
    int32_t a0, b2, b1;
  };
  static Coefficients DesignBandPass(int rate_index, int centre_index);
  // What the band gains beyond its own level, in Q28.
  static int32_t MaximumGain(int decibels);

  explicit BassStage(BundleMemory& memory)
      : state_(memory.persistent.Take<State>()),
        coefficients_(memory.coefficients.Take<Coefficients>()) {}

  void Configure(const Params& params);

  // Stereo in place. `scratch` has room for as many frames.
  void Process(int16_t* samples, int frames, int16_t* scratch);

 private:
  // Samples carry 10 more bits than outside.
  struct State {
    int32_t x1, x2, y1, y2;
    int32_t gain;    // of the band, Q28
    int32_t volume;  // of the mixture, Q31
  };

  int32_t BandPass(int32_t x);
  void FollowPeak(int32_t peak);

  State* state_;
  Coefficients* coefficients_;
  StageFade fade_;
  int32_t maximum_gain_ = 0;
  int32_t attack_ = 0;  // Q15, by sample
  int32_t decay_ = 0;   // Q18, by sample
  int32_t volume_pace_ = 0;
};

}  // namespace dsp
