#include "peerhost/isp/tracert_srv_get_isp_order.h"

#include <map>
#include <string>

#include "peerhost/isp/icmp.h"
#include "peerhost/isp/providers.h"
#include "peerhost/isp/shared_routers.h"
#include "peerhost/isp/test_servers.h"

namespace zenmo_network::detail {
namespace {

constexpr uint32_t kAttempts = 8;

}  // namespace

TracertSrvGetISPOrder::~TracertSrvGetISPOrder() {
  Cancel();
  thread_.Stop();
}

void TracertSrvGetISPOrder::Begin(base::Closure on_ended) {
  if (thread_.Start()) {
    thread_.task_runner()->PostTask(FROM_HERE, [this, on_ended] {
      Run();
      on_ended();
    });
  } else {
    if (on_result_) on_result_(false, {}, {});
    on_ended();
  }
}

void TracertSrvGetISPOrder::Run() {
  std::map<std::string, Route> routes;
  for (const std::string& server : GetTestServers()) {
    IcmpTraceRoute(server, kAttempts, &routes[server], stop_.get_token());
  }
  if (stop_.stop_requested()) return;

  const std::vector<uint32_t> routers = FindDivergenceRouters(routes);
  const auto order = routers.empty() ? std::nullopt : QueryIsps(routers);
  if (on_result_) on_result_(order.has_value(), order.value_or(std::vector<uint8_t>()), routers);
}

std::optional<std::vector<uint8_t>> TracertSrvGetISPOrder::QueryIsps(
    const std::vector<uint32_t>& routers) {
  if (!network_) return std::nullopt;
  ProviderMap asked;
  for (const uint32_t router : routers) asked[router] = kUnresolvedProvider;
  // Answers go into a copy: a server that names ever new routers can't keep the job asking.
  ProviderMap providers = asked;
  for (const auto& [router, unresolved] : asked) {
    QueryProvider(*network_, router, stop_.get_token(), &providers);
  }
  return OrderProviders(providers);
}

}  // namespace zenmo_network::detail
