#include "peerhost/isp/icmp.h"

#include <netinet/in.h>

#include <algorithm>
#include <string>

#include "common/socket_address.h"
#include "platform/win32/icmp_echo.h"

namespace zenmo_network {
namespace {

constexpr size_t kPingSize = 1024;
constexpr base::TimeDelta kPingTimeout = base::TimeDelta::FromSeconds(2);
constexpr size_t kProbeSize = 32;
constexpr base::TimeDelta kProbeTimeout = base::TimeDelta::FromSeconds(3);
constexpr uint32_t kLargestTimeToLive = 255;

}  // namespace

bool IsValidTarget(std::string_view target) {
  const uint32_t address = zenmo::StringToSockAddr(target);
  return address != INADDR_ANY && address != INADDR_BROADCAST;
}

bool IsPrivateIPv4(uint32_t address) {
  return (address & 0xFF000000) == 0x0A000000 || (address & 0xFFF00000) == 0xAC100000 ||
         (address & 0xFFFF0000) == 0xC0A80000;
}

bool IcmpPing(std::string_view target, IcmpPingResult* result, const std::stop_token& stop) {
  if (!IsValidTarget(target)) return false;
  const auto reply = IcmpSendEcho(zenmo::StringToSockAddr(target), std::string(kPingSize, '0'), 0,
                                  kPingTimeout, stop);
  if (!reply || !reply->from_target) return false;
  *result = {reply->round_trip_ms, reply->time_to_live};
  return true;
}

bool IcmpTraceRoute(std::string_view target, uint32_t max_attempts, Route* hops,
                    const std::stop_token& stop) {
  if (!IsValidTarget(target)) return false;
  const uint32_t address = zenmo::StringToSockAddr(target);
  const std::string payload(kProbeSize, '0');
  const uint32_t last = std::min(max_attempts, kLargestTimeToLive);
  for (uint32_t time_to_live = 1; time_to_live <= last && !stop.stop_requested(); ++time_to_live) {
    const auto reply =
        IcmpSendEcho(address, payload, static_cast<uint8_t>(time_to_live), kProbeTimeout, stop);
    if (!reply) continue;
    // A firewall refuses what lies behind it after it has told its own address.
    const bool is_told = reply->ends_route && !hops->empty() && hops->back() == reply->address;
    if (!is_told) hops->push_back(reply->address);
    if (reply->ends_route) break;
  }
  return true;
}

}  // namespace zenmo_network
