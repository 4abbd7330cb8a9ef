// A numbered command for which a job waits.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <stop_token>
#include <vector>

#include "nettrans/include/network.h"

namespace transfer {

// The answer, which may be empty. None when no server answers within the limit, and at once when
// the job is stopped.
std::optional<std::vector<uint8_t>> SendCommandAndWait(INetwork& network, int32_t filter_id,
                                                       int32_t command_id,
                                                       std::span<const uint8_t> body,
                                                       int32_t timeout_ms,
                                                       const std::stop_token& stop);

}  // namespace transfer
