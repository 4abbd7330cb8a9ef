// The bundle's bass boost: raises the band around a low frequency, as far as peaks
// allow.
//
// The band is taken from the sum of both channels and mixed back into each.
// Its gain grows slowly towards a maximum and falls fast while the mixture
// exceeds full scale.
#pragma once

#include <cstdint>

#include "dsp/engine/bundle/band_pass.h"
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

  static BandPass DesignBand(int rate_index, int centre_index);
  // What the band gains beyond its own level, in Q28.
  static int32_t MaximumGain(int decibels);

  explicit BassStage(BundleMemory& memory)
      : state_(memory.persistent.Take<State>()), band_(memory.coefficients.Take<BandPass>()) {}

  void Configure(const Params& params);

  // Stereo in place. `scratch` has room for as many frames.
  void Process(int16_t* samples, int frames, int16_t* scratch);

 private:
  // Samples carry 10 more bits than outside.
  struct State {
    BandPass::State band;
    int32_t gain;    // of the band, Q28
    int32_t volume;  // of the mixture, Q31
  };

  void FollowPeak(int32_t peak);

  State* state_;
  BandPass* band_;
  StageFade fade_;
  int32_t maximum_gain_ = 0;
  int32_t attack_ = 0;  // Q15, by sample
  int32_t decay_ = 0;   // Q18, by sample
  int32_t volume_pace_ = 0;
};

}  // namespace dsp
