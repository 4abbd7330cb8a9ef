// A proxy as the transports use it, with its texts in bytes.
#pragma once

#include <string>

#include "common/socket_address.h"
#include "nettrans/include/network_config.h"

namespace zenmo_network::detail {

struct ProxySettings {
  int32_t type = kNoProxy;
  zenmo::SocketAddress address;  // its IP is 0 until the host has been looked up
  std::string user;
  std::string password;
  std::string host;

  std::string HostAndPort() const { return host + ':' + std::to_string(address.port); }
};

// Of type kNoProxy for a record without a host or a port. Names aren't looked up, but for
// "localhost".
ProxySettings ToProxySettings(const TProxy& proxy);

}  // namespace zenmo_network::detail
