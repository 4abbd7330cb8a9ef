#include "nettrans/common/network_defaults.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "tests/support/stay_off_the_network.h"

namespace zenmo_network::detail {
namespace {

TEST(NetworkDefaults, LeaveOutWhatNoSettingNames) {
  EXPECT_TRUE(ConfigurationServers().empty());
  EXPECT_EQ(DefaultFlashResponse(),
            L"<?xml version=\"1.0\"?><cross-domain-policy>"
            L"<allow-access-from domain=\"localhost\" to-ports=\"*\"/></cross-domain-policy>");

  setenv("ZENMO_CONFIGURATION_HOST", "conf.example", 1);
  setenv("ZENMO_FALLBACK_SERVERS", "10.0.0.1, 10.0.0.2,nowhere", 1);
  setenv("ZENMO_SERVICE_DOMAIN", "example.com", 1);
  EXPECT_EQ(ConfigurationServers(),
            std::vector<ServerItemInfo>({{"conf.example", "conf.example", 0, 0, 0},
                                         {"10.0.0.1", "10.0.0.1", 0, 80, 0},
                                         {"10.0.0.2", "10.0.0.2", 0, 80, 0}}));
  EXPECT_NE(DefaultFlashResponse().find(L"domain=\"*.example.com\""), std::wstring::npos);
  unsetenv("ZENMO_SERVICE_DOMAIN");
  test::StayOffTheNetwork();
}

}  // namespace
}  // namespace zenmo_network::detail
