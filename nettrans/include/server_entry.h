// Servers as the lists of the configuration service name them.
#pragma once

#include <cstdint>
#include <string>

namespace zenmo_network {

struct ServerItemInfo {
  std::string host;        // where to connect: an address or a name
  std::string headerHost;  // the host that a request is meant for
  uint16_t udpPort = 0;    // 0 is none, here and below
  uint16_t httpPort = 0;
  uint16_t httpsPort = 0;

  bool operator==(const ServerItemInfo&) const = default;
};

struct ServerEntry : ServerItemInfo {
  int32_t group = 0;  // that the server was taken from, within its service

  bool operator==(const ServerEntry&) const = default;
};

}  // namespace zenmo_network
