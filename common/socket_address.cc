#include "common/socket_address.h"

#include <arpa/inet.h>

namespace zenmo {

uint32_t StringToSockAddr(std::string_view text) {
  in_addr address;
  return inet_pton(AF_INET, std::string(text).c_str(), &address) == 1 ? address.s_addr : 0;
}

std::string SockAddrToString(uint32_t ip) {
  char text[INET_ADDRSTRLEN];
  const in_addr address{ip};
  return inet_ntop(AF_INET, &address, text, sizeof(text));
}

sockaddr_in ToSockaddrIn(SocketAddress address) {
  sockaddr_in system{};
  system.sin_family = AF_INET;
  system.sin_addr.s_addr = address.ip;
  system.sin_port = htons(address.port);
  return system;
}

}  // namespace zenmo
