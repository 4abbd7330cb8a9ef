// The proxy that the user has set for all programs: the variable http_proxy.
#pragma once

#include "nettrans/include/network_config.h"

namespace zenmo_network::detail {

// "http://host:3128/", "host" (port 80) or "http=host:8080 ftp=other:21"; a login is
// dropped. False, with no host and port 0, without a proxy, for another scheme, and for
// a port that is 0 or no number. The host isn't looked up.
bool ReadSystemProxy(TProxy* proxy);

}  // namespace zenmo_network::detail
