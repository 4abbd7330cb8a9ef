#include "peerhost/bandwidth_test/upload_bandwidth.h"

#include <atomic>

#include "common/socket_address.h"
#include "peerhost/isp/shared_routers.h"
#include "peerhost/isp/test_servers.h"

namespace zenmo_network {
namespace {

constexpr uint32_t kTraceAttempts = 5;
constexpr int kPingSteps = 5;
constexpr int kPingsInAStep = 4;

std::atomic<int> g_ping_steps{0};

}  // namespace

void UploadBandwidthTest::OnGetLastCrossPublicIP() {
  if (const std::vector<std::string> servers = GetTestServers(); !servers.empty()) {
    Route a, b;
    IcmpTraceRoute(servers[0], kTraceAttempts, &a, stop_token());
    IcmpTraceRoute(servers[1], kTraceAttempts, &b, stop_token());
    if (const auto hop = FindLastSharedPublicHop(a, b)) {
      public_address_ = zenmo::SockAddrToString(*hop);
    }
  }
  if (!IsValidTarget(public_address_)) return Report(kNoFigure);
  PostStep([this] { OnPing(); }, base::TimeDelta());
}

void UploadBandwidthTest::OnPing() {
  if (++g_ping_steps > kPingSteps) return Report(GetAveragePing());
  for (int i = 0; i < kPingsInAStep; ++i) {
    IcmpPingResult ping;
    if (IcmpPing(public_address_, &ping, stop_token())) round_trips_.Add(ping.round_trip_ms);
  }
  if (!stop_token().stop_requested()) PostStep([this] { OnPing(); }, waits().after_pings);
}

}  // namespace zenmo_network
