#include "platform/win32/adapters.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>

#include <algorithm>

#include "tests/support/virtual_network.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

NetworkAdapter Named(const std::string& name) {
  const std::vector<NetworkAdapter> adapters = GetNetworkAdapters();
  const auto found = std::ranges::find(adapters, name, &NetworkAdapter::name);
  if (found == adapters.end()) throw std::runtime_error("no adapter " + name);
  return *found;
}

TEST(NetworkAdapters, IncludeLoopback) {
  EXPECT_TRUE(Named("lo").is_loopback());
  EXPECT_EQ(Named("lo").index, 1u);
  EXPECT_THAT(Named("lo").addresses, testing::Contains(inet_addr("127.0.0.1")));
}

TEST(NetworkAdapters, TellTheirAddressesAndWhetherTheyAreConnected) {
  SKIP_WITHOUT_NAMESPACES();
  test::VirtualNetwork network;
  const test::VirtualHost& host = network.AddHost();
  const test::VirtualHost& far_end = network.AddHost();
  network.Connect(host, {"lan", "192.168.7.2/24", "02:00:00:00:00:02"}, far_end, {"far"});
  host.Run("ip address add 10.0.0.7/8 dev lan label lan:1");
  host.Run("ip link add name off type bridge");
  const auto inside = host.Enter();

  EXPECT_THAT(Named("lan").addresses, ElementsAre(inet_addr("192.168.7.2"), inet_addr("10.0.0.7")));
  EXPECT_THAT(Named("lan").hardware_address, ElementsAre(2, 0, 0, 0, 0, 2));
  EXPECT_EQ(Named("lan").index, std::stoul(host.Run("ip -oneline link show dev lan")));
  EXPECT_TRUE(Named("lan").is_connected());
  EXPECT_FALSE(Named("lan").is_loopback());
  EXPECT_FALSE(Named("off").is_switched_on());
  EXPECT_THAT(Named("off").addresses, IsEmpty());

  far_end.Run("ip link set far down");
  host.WaitForLink("lan", false);
  EXPECT_TRUE(Named("lan").is_switched_on());
  EXPECT_FALSE(Named("lan").is_connected());
}

}  // namespace
