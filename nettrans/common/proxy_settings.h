// A proxy as the transports use it: its host looked up, its texts in bytes.
#pragma once

#include <string>

#include "common/socket_address.h"
#include "nettrans/include/network_config.h"

namespace zenmo_network::detail {

struct ProxySettings {
  int32_t type = kNoProxy;
  zenmo::SocketAddress address;
  std::string user;
  std::string password;
};

}  // namespace zenmo_network::detail
