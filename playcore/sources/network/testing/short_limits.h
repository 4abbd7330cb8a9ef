// For tests of network streams that are linked with them.
#pragma once

#include "playcore/sources/protocols/stream_limits.h"

namespace test {

// While it lives downloads hardly pause, and cache files have this size.
class ShortLimits {
 public:
  explicit ShortLimits(int64_t cache_file_size = 50 << 20) {
    playcore::g_stream_limits.cycle_pause = base::TimeDelta::FromMicroseconds(200);
    playcore::g_stream_limits.cache_file_size = cache_file_size;
  }
  ~ShortLimits() { playcore::g_stream_limits = {}; }
};

}  // namespace test
