// Pings and route traces. They block until they are stopped, share nothing, and may be called on
// any thread.
//
// Targets are dotted IPv4 addresses other than 0.0.0.0 and 255.255.255.255. No name is looked up.
#pragma once

#include <cstdint>
#include <stop_token>
#include <string_view>
#include <vector>

namespace zenmo_network {

// Those who answered a trace, the nearest first, in network byte order.
using Route = std::vector<uint32_t>;

struct IcmpPingResult {
  uint32_t round_trip_ms = 0;
  uint8_t time_to_live = 0;  // of the reply
};

bool IsValidTarget(std::string_view target);
// 10.0.0.0/8, 172.16.0.0/12 and 192.168.0.0/16. The address is in host byte order.
bool IsPrivateIPv4(uint32_t address);

// One echo of 1024 bytes. False unless the target itself answers within 2 s.
bool IcmpPing(std::string_view target, IcmpPingResult* result, const std::stop_token& stop = {});

// Sends echoes with a time-to-live that rises from 1, until the target has answered or a router
// has refused, the attempts (255 at most) are used up, or it is stopped. A silent router costs an
// attempt and 3 s, and leaves no entry. False only for an invalid target.
bool IcmpTraceRoute(std::string_view target, uint32_t max_attempts, Route* hops,
                    const std::stop_token& stop);

}  // namespace zenmo_network
