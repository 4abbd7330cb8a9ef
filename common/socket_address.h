// IPv4 addresses and ports, the only ones that servers and peers speak.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct sockaddr_in;

namespace zenmo {

struct SocketAddress {
  uint32_t ip = 0;    // in network byte order; 0 is no address
  uint16_t port = 0;  // in host byte order

  friend bool operator==(const SocketAddress&, const SocketAddress&) = default;
  friend auto operator<=>(const SocketAddress&, const SocketAddress&) = default;
};

// "127.0.0.1" as an address in network byte order; 0 for any other text.
uint32_t StringToSockAddr(std::string_view text);
std::string SockAddrToString(uint32_t ip);

// As the socket calls take it.
sockaddr_in ToSockaddrIn(SocketAddress address);

}  // namespace zenmo
