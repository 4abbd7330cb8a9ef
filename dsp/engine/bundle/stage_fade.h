// Fades one stage of the bundle in and out against the signal that enters it,
// within 100 ms.
#pragma once

#include "dsp/engine/bundle/soft_mixer_gain.h"

namespace dsp {

class StageFade {
 public:
  // May turn round a fade that is under way.
  void Switch(bool on, int rate_index) {
    if (on == on_ && rate_index == rate_index_) return;
    on_ = on;
    rate_index_ = rate_index;
    wet_.RampTo(on ? SoftMixerGain::kUnity : 0, rate_index, 2);
    dry_.RampTo(on ? 0 : SoftMixerGain::kUnity, rate_index, 2);
  }

  // False once the stage has faded out: it needn't run.
  bool active() const { return !wet_.RestsAt(0); }

  // Mixes the stage's output into the stereo signal that it was made of, and
  // spoils it.
  void Mix(int16_t* output, int16_t* samples, int frames) {
    MixStreams(wet_, output, dry_, samples, 2 * frames);
  }

 private:
  SoftMixerGain wet_{0};
  SoftMixerGain dry_{SoftMixerGain::kUnity};
  bool on_ = false;
  int rate_index_ = 0;
};

}  // namespace dsp
