#include "peerhost/isp/shared_routers.h"

#include <netinet/in.h>

#include <algorithm>

namespace zenmo_network {
namespace {

bool Passes(const Route& route, uint32_t hop) { return std::ranges::count(route, hop) > 0; }
bool IsPublic(uint32_t hop) { return !IsPrivateIPv4(ntohl(hop)); }

}  // namespace

std::vector<uint32_t> FindDivergenceRouters(const std::map<std::string, Route>& routes) {
  std::vector<uint32_t> routers;
  for (const auto& [server, route] : routes) {
    for (const auto& [other_server, other] : routes) {
      if (server == other_server) continue;
      const auto last =
          std::find_first_of(route.rbegin(), route.rend(), other.begin(), other.end());
      if (last != route.rend() && IsPublic(*last) && !Passes(routers, *last)) {
        routers.push_back(*last);
      }
    }
  }
  return routers;
}

std::optional<uint32_t> FindLastSharedPublicHop(const Route& a, const Route& b) {
  const auto last = std::find_if(a.rbegin(), a.rend(),
                                 [&](uint32_t hop) { return Passes(b, hop) && IsPublic(hop); });
  return last == a.rend() ? std::nullopt : std::optional(*last);
}

}  // namespace zenmo_network
