// The system's clock in the units of media.
#pragma once

#include "platform/base/time.h"
#include "platform/graph/media_time.h"

// It only runs forward.
inline REFERENCE_TIME SystemTime() {
  return (base::TimeTicks::Now() - base::TimeTicks()).InMicroseconds() * 10;
}
