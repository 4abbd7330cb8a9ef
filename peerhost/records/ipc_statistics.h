// The report of how well the channel and the core's commands work, for the statistics servers.
#pragma once

#include <cstdint>
#include <vector>

#include "nettrans/include/network_config.h"

namespace transfer {

struct IpcStatistics {
  static constexpr uint16_t kCommand = 168;

  int32_t user_id = 0;
  int32_t client_version = 0;
  // Messages, as each side has counted them.
  int64_t host_sent = 0;
  int64_t host_received = 0;
  int32_t service_sent = 0;
  int32_t service_received = 0;
  zenmo_network::CallStatistics calls = {};
};

// A header and the report as compressed JSON, cut at 1024 bytes. Empty when zlib fails.
std::vector<uint8_t> ToCommandBody(const IpcStatistics& report);

}  // namespace transfer
