#include "peerhost/net_detect/download/lookup_plan.h"

#include "platform/base/logging.h"
#include "platform/base/numbers.h"
#include "platform/base/settings.h"

namespace zenmo_network::detail {

const char* NameOf(LookupMethod method) {
  switch (method) {
    case LookupMethod::kUdp: return "UDP";
    case LookupMethod::kHttp: return "HTTP";
    case LookupMethod::kCdn: return "CDN";
  }
  return "";
}

std::optional<LookupAttempt> CdnAttemptFor(uint32_t server_index) {
  std::string host = base::GetSetting("LOOKUP_CDN_HOST", "");
  if (const size_t number = host.find("%d"); number != host.npos) {
    host.replace(number, 2, std::to_string(server_index + 1));
  }
  int port = 80;
  if (const size_t colon = host.rfind(':'); colon != host.npos) {
    if (!base::StringToInt(host.substr(colon + 1), &port)) port = 0;
    host.resize(colon);
  }
  if (host.empty() || port <= 0 || port > UINT16_MAX) {
    LOG(WARNING) << "No content server is asked for owners without a host[:port] in the setting "
                    "LOOKUP_CDN_HOST";
    return std::nullopt;
  }
  return LookupAttempt{LookupMethod::kCdn, host, static_cast<uint16_t>(port), kHttpLookupTimeoutMs};
}

LookupPlan BuildLookupPlan(const std::vector<ServerEntry>& servers, int32_t first_timeout_ms,
                           const std::optional<LookupAttempt>& cdn) {
  LookupPlan plan;
  bool is_first = true;
  for (const ServerEntry& server : servers) {
    if (cdn && server.host == cdn->host) {
      plan.push_back({*cdn});
      continue;
    }
    if (server.udpPort == 0) continue;

    const LookupAttempt udp{LookupMethod::kUdp, server.host, server.udpPort, kUdpLookupTimeoutMs};
    plan.push_back({udp});
    if (is_first) {
      plan.back().front().timeout_ms = first_timeout_ms;
    } else {
      plan[1].push_back(udp);
    }
    is_first = false;
    plan.push_back({udp});
    if (server.httpPort != 0) {
      plan.push_back({{LookupMethod::kHttp, server.host, server.httpPort, kHttpLookupTimeoutMs}});
    }
  }
  if (cdn) plan.push_back({*cdn});
  return plan;
}

}  // namespace zenmo_network::detail
