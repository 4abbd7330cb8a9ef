// Checks that the song search answers with 2xx.
#pragma once

#include <utility>

#include "peerhost/net_detect/net_detect_config.h"
#include "peerhost/net_detect/services/service_result.h"

namespace zenmo::net_detect {

// On the worker of a diagnosis. A request that is stopped reports nothing.
class SongSearchChecker {
 public:
  SongSearchChecker(const zenmo_network::NetDetectServiceConfig& config, HttpWaiter* http,
                    ServiceResultCallback on_result)
      : config_(config), http_(http), on_result_(std::move(on_result)) {}

  void Run();

 private:
  const zenmo_network::NetDetectServiceConfig config_;
  HttpWaiter* const http_;
  const ServiceResultCallback on_result_;
};

}  // namespace zenmo::net_detect
