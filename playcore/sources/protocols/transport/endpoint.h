// One end of a TCP connection, IPv4 or IPv6, and how names lead to some.
#pragma once

#include <netinet/in.h>

#include <string>
#include <vector>

#include "playcore/sources/protocols/transport/stop_signal.h"

namespace playcore {

class Endpoint {
 public:
  // Of no family.
  Endpoint() = default;
  Endpoint(const sockaddr* address, socklen_t size);
  // Of no family when the socket can't tell.
  static Endpoint LocalOf(int socket);
  static Endpoint PeerOf(int socket);

  int family() const { return address_.any.sa_family; }
  // "127.0.0.1" or "::1".
  std::string AddressText() const;
  Endpoint WithPort(uint16_t port) const;

  const sockaddr* address() const { return &address_.any; }
  socklen_t size() const { return sizeof(address_); }

 private:
  union {
    sockaddr_in6 v6;
    sockaddr_in v4;
    sockaddr any;
  } address_{};
};

// All addresses of a name, in the system's order and without a port. None when it has
// none, at the deadline, and at a stop: the look-up itself is left to end unwatched.
std::vector<Endpoint> ResolveHost(const std::string& host, base::TimeTicks deadline,
                                  const StopSignal& stop);

}  // namespace playcore
