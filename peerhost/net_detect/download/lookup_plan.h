// In which order the download detector asks for the owners of a file.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "nettrans/include/server_entry.h"

namespace zenmo_network::detail {

inline constexpr int32_t kUdpLookupTimeoutMs = 2000;
inline constexpr int32_t kHttpLookupTimeoutMs = 6000;

enum class LookupMethod { kUdp, kHttp, kCdn };

const char* NameOf(LookupMethod method);

struct LookupAttempt {
  LookupMethod method;
  std::string host;
  uint16_t port;
  int32_t timeout_ms;
};

// Stages, the first one first.
using LookupPlan = std::vector<std::vector<LookupAttempt>>;

// At the content server of the setting LOOKUP_CDN_HOST; none without a usable one.
std::optional<LookupAttempt> CdnAttemptFor(uint32_t server_index);

// Each server twice by UDP and once by HTTP, and the content server last.
LookupPlan BuildLookupPlan(const std::vector<ServerEntry>& servers, int32_t first_timeout_ms,
                           const std::optional<LookupAttempt>& cdn);

}  // namespace zenmo_network::detail
