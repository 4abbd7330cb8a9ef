// The times of one-bit audio, which its readers count in seconds.
#pragma once

#include <algorithm>
#include <cstdint>

#include "platform/graph/media_time.h"
#include "platform/sound/dsd_silence.h"

namespace playcore {

// In units of 100 ns, held at the limit of the type.
inline int64_t DsdTime(double seconds) {
  return static_cast<int64_t>(std::min(seconds * kUnitsPerSecond, 9e18));
}

}  // namespace playcore
