// The limiter of callers that limit channel by channel: a PeakLimiter that
// rests at 0.9998 and keeps its channel within 0.9999.
#pragma once

#include "dsp/engine/dynamics/peak_limiter.h"

namespace dsp {

class AloneLimiter : public PeakLimiter {
 public:
  AloneLimiter() : PeakLimiter(kFine) {}
};

}  // namespace dsp
