#include "peerhost/isp/providers.h"

#include <gtest/gtest.h>

namespace zenmo_network {
namespace {

TEST(Providers, AreOrderedByRouterWithFourCodesLast) {
  using Codes = std::vector<uint8_t>;
  EXPECT_EQ(OrderProviders({{1, 5}, {2, 7}, {3, 3}, {4, 2}}), Codes({7, 2, 3, 5}));
  EXPECT_EQ(OrderProviders({{1, 5}, {2, 4}, {3, 8}, {4, 3}, {5, 4}}), Codes({3, 8, 4, 5}));
  EXPECT_EQ(OrderProviders({{1, 9}, {2, 9}}), Codes({9}));
  EXPECT_EQ(OrderProviders({{1, 9}, {2, kUnresolvedProvider}}), std::nullopt);
}

}  // namespace
}  // namespace zenmo_network
