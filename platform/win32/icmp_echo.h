// One echo to an IPv4 address, as any user may send it: without a raw socket.
//
// It is a true ICMP echo for the groups of net.ipv4.ping_group_range. For others it is a UDP
// datagram to a port where nobody listens, and the target's "unreachable" is its reply.
#pragma once

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string_view>

#include "platform/base/time.h"

struct IcmpEchoReply {
  uint32_t address;  // who answered, in network byte order
  bool from_target;  // else from a router on the way
  bool ends_route;   // the target, or a router that refuses to pass the echo on
  uint32_t round_trip_ms;
  uint8_t time_to_live;  // of the reply, as it arrived
};

// Blocks, on any thread. `address` is in network byte order; a time-to-live of 0 is the system's
// default. None after the timeout, at once when it is stopped, and when this machine itself finds
// no way.
std::optional<IcmpEchoReply> IcmpSendEcho(uint32_t address, std::string_view payload,
                                          uint8_t time_to_live, base::TimeDelta timeout,
                                          const std::stop_token& stop);
