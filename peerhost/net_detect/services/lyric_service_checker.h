// Checks that the lyric service answers a search for one song, and a download.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "common/lyric_service_reply.h"
#include "peerhost/net_detect/net_detect_config.h"
#include "peerhost/net_detect/services/service_result.h"

namespace zenmo::net_detect {

// On the worker of a diagnosis. A request that is stopped reports nothing.
class LyricServiceChecker {
 public:
  LyricServiceChecker(const zenmo_network::NetDetectServiceConfig& config, HttpWaiter* http,
                      ServiceResultCallback on_result)
      : config_(config), http_(http), on_result_(std::move(on_result)) {}

  // None unless the service answered. An answer without a candidate gives one of id 0.
  std::optional<LyricCandidate> Search();
  void Download(int32_t id, const std::string& accesskey);

 private:
  void Report(const char* test, const std::string& request_url, const std::string& error) const;

  const zenmo_network::NetDetectServiceConfig config_;
  HttpWaiter* const http_;
  const ServiceResultCallback on_result_;
};

}  // namespace zenmo::net_detect
