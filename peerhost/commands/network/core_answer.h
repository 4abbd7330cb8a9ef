// What the network core has handed to a callback, on its way to "listener".
#pragma once

#include <cstdint>
#include <string>

#include "nettrans/include/network_error.h"
#include "platform/base/time.h"

namespace transfer {

struct CoreAnswer {
  // A message of 128 MiB would fail the host's channel.
  static constexpr int32_t kLargestBody = 127 << 20;

  // On the core's thread. An answer that is too large becomes a failure without a body.
  static CoreAnswer Copy(zenmo::NetworkError result, const uint8_t* data, int32_t length) {
    if (length > kLargestBody) return {zenmo::NetworkError::kHttpFailed};
    if (length <= 0) return {result};
    return {result, std::string(reinterpret_cast<const char*>(data), length)};
  }

  zenmo::NetworkError result = zenmo::NetworkError::kOk;
  std::string body = {};
  base::TimeTicks received = base::TimeTicks::Now();
};

}  // namespace transfer
