#include "peerhost/isp/shared_routers.h"

#include <gtest/gtest.h>
#include <netinet/in.h>

#include "common/socket_address.h"

namespace zenmo_network {
namespace {

using zenmo::StringToSockAddr;

TEST(SharedRouters, OnlyThreeRangesArePrivate) {
  for (const char* inside : {"10.0.0.0", "10.255.255.255", "172.16.0.0", "172.31.255.255",
                             "192.168.0.0", "192.168.255.255"}) {
    EXPECT_TRUE(IsPrivateIPv4(ntohl(StringToSockAddr(inside)))) << inside;
  }
  for (const char* outside : {"9.255.255.255", "11.0.0.0", "172.15.255.255", "172.32.0.0",
                              "192.167.255.255", "192.169.0.0", "100.64.0.1"}) {
    EXPECT_FALSE(IsPrivateIPv4(ntohl(StringToSockAddr(outside)))) << outside;
  }
}

TEST(SharedRouters, AreWhereTheRoutesPart) {
  const uint32_t home = StringToSockAddr("192.168.1.1"), inner = StringToSockAddr("10.0.0.1");
  const uint32_t a = StringToSockAddr("198.18.0.10"), b = StringToSockAddr("198.18.1.10");
  const uint32_t c = StringToSockAddr("198.18.2.10"), d = StringToSockAddr("198.18.3.10");
  const struct {
    const char* what;
    Route first, second;
    std::vector<uint32_t> divergence;
    std::optional<uint32_t> last_public;
  } cases[] = {
      {"a fork", {home, a, b, c}, {home, a, b, d}, {b}, b},
      {"a silent router in one", {home, a, b, c}, {home, b, d}, {b}, b},
      {"opposite orders", {a, b, c}, {c, b, a}, {c, a}, c},
      {"private behind public", {a, inner, c}, {a, inner, d}, {}, a},
      {"only private ones", {home, inner, c}, {home, inner, d}, {}, std::nullopt},
      {"no answers", {}, {a}, {}, std::nullopt},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    EXPECT_EQ(FindDivergenceRouters({{"A", each.first}, {"B", each.second}}), each.divergence);
    EXPECT_EQ(FindLastSharedPublicHop(each.first, each.second), each.last_public);
  }
}

}  // namespace
}  // namespace zenmo_network
