// For tests of network streams that are linked with them.
#pragma once

#include <filesystem>
#include <string>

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

// The nameless files that the process has open.
inline int CountCacheFiles() {
  int count = 0;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    std::error_code gone;
    const bool is_standard = std::stoi(entry.path().filename()) <= 2;
    count +=
        !is_standard && std::filesystem::read_symlink(entry, gone).string().ends_with("(deleted)");
  }
  return count;
}

}  // namespace test
