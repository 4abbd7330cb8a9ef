// Where routes part. Addresses are in network byte order.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "peerhost/isp/icmp.h"

namespace zenmo_network {

// For each ordered pair of routes, the last hop of the first that the second passes too, unless
// that one is private. In the order found, without repeats.
std::vector<uint32_t> FindDivergenceRouters(const std::map<std::string, Route>& routes);

// The last public hop of `a` that `b` passes too, also when private ones follow it.
std::optional<uint32_t> FindLastSharedPublicHop(const Route& a, const Route& b);

}  // namespace zenmo_network
