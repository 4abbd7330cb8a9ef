#include "peerhost/isp/tracert_srv_get_isp_order.h"

#include "peerhost/isp/providers.h"
#include "peerhost/isp/shared_routers.h"
#include "peerhost/isp/test_servers.h"

namespace zenmo_network::detail {
namespace {

constexpr uint32_t kAttempts = 8;

}  // namespace

TracertSrvGetISPOrder::TracertSrvGetISPOrder() : servers_to_trace_(GetTestServers()) {}

void TracertSrvGetISPOrder::Begin() {
  if (running_.exchange(true)) return;
  if (thread_.IsRunning() || thread_.Start()) {
    thread_.task_runner()->PostTask(FROM_HERE, [this] { Run(); });
  } else if (on_result_) {
    on_result_(false, {}, {});
  }
}

void TracertSrvGetISPOrder::Stop() {
  Cancel();
  thread_.Stop();
}

void TracertSrvGetISPOrder::Run() {
  while (running_ && !servers_to_trace_.empty()) {
    const std::string server = std::move(servers_to_trace_.front());
    servers_to_trace_.erase(servers_to_trace_.begin());
    Route hops;
    if (IcmpTraceRoute(server, kAttempts, &hops, running_)) routes_[server] = std::move(hops);
  }
  if (!running_) return;

  const std::vector<uint32_t> routers = FindDivergenceRouters(routes_);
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
  for (const auto& [router, unresolved] : asked) QueryProvider(*network_, router, &providers);
  return OrderProviders(providers);
}

}  // namespace zenmo_network::detail
