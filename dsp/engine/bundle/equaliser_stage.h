// The bundle's parametric equaliser: peaks and dips one after the other over
// stereo, each with a gain, a frequency and a Q of its own.
#pragma once

#include <cstdint>
#include <span>

#include "dsp/engine/bundle/band_pass.h"
#include "dsp/engine/bundle/bundle_config.h"
#include "dsp/engine/bundle/bundle_memory.h"
#include "dsp/engine/bundle/stage_fade.h"

namespace dsp {

class EqualiserStage {
 public:
  EqualiserStage(BundleMemory& memory, int max_bands)
      : states_(memory.persistent.Take<State>(max_bands)),
        peaks_(memory.coefficients.Take<Peak>(max_bands)),
        max_bands_(max_bands) {}

  // At most as many bands as the stage was made for. Bands above half the
  // sample rate do nothing. While it fades out the old bands go on.
  void Configure(bool on, int rate_index, std::span<const EqBand> bands);

  bool active() const { return fade_.active(); }

  // Stereo in place. `scratch` has room for as many frames.
  void Process(int16_t* samples, int frames, int16_t* scratch);

 private:
  // Samples carry 13 more bits than outside.
  struct State {
    BandPass::State channels[2];
  };
  // output = x + gain * band(x)
  struct Peak {
    BandPass band;
    int32_t gain;  // Q11
  };

  State* states_;
  Peak* peaks_;
  int max_bands_;
  int peak_count_ = 0;
  int rate_index_ = 0;
  StageFade fade_;
};

// By how many decibels the volume must give way, so that the strongest band
// doesn't clip.
int EqualiserHeadroom(std::span<const EqBand> bands, std::span<const HeadroomBand> headroom);

}  // namespace dsp
