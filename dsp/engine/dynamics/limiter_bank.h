// The limiters of the built-in plug-in: one for each channel of interleaved audio.
#pragma once

#include <vector>

#include "dsp/engine/dynamics/alone_limiter.h"

namespace dsp {

class LimiterBank {
 public:
  void Reset();

  // In place. More than seven channels pass unchanged.
  void Process(float* samples, int frames, int channels);

 private:
  std::vector<AloneLimiter> limiters_;  // grows with the channels
};

}  // namespace dsp
