// The sizes and waits of network streams.
#pragma once

#include <cstdint>

#include "platform/base/time.h"

namespace playcore {

struct StreamLimits {
  base::TimeDelta connect_timeout = base::TimeDelta::FromSeconds(12);
  // Of each receive, send and accept.
  base::TimeDelta receive_timeout = base::TimeDelta::FromSeconds(15);
  // Between two chunks of a download: it leaves the line to others.
  base::TimeDelta cycle_pause = base::TimeDelta::FromMilliseconds(20);
  int64_t cache_file_size = 50 << 20;
};

// Only tests change them, and only while no stream exists.
inline StreamLimits g_stream_limits;

}  // namespace playcore
