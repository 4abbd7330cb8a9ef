// A cable is pulled and plugged in again, with the real pauses between the probes.
#include <gmock/gmock.h>

#include "tests/nettrans/upkeep/own_process.h"
#include "tests/support/virtual_network.h"

namespace nettrans_testing {
namespace {

using testing::ElementsAre;

TEST(AliveWatch, TellsWhenTheNetworkGoesAndComesBack) {
  SKIP_WITHOUT_NAMESPACES();
  if (!ChildArgument()) return RunAsChild();

  test::VirtualNetwork network;
  const test::VirtualHost& client = network.AddHost();
  const test::VirtualHost& router = network.AddHost();
  network.Connect(client, {"eth0", "192.168.7.2/24"}, router, {"eth0", "192.168.7.1/24"});
  client.Run("ip route add default via 192.168.7.1");

  // Declared before the host and so destroyed after it, because the callback holds its address.
  Statuses statuses;
  NetworkHost host = client.Inside([] { return NetworkHost("watched", {}); });
  statuses.ListenTo(host.network.get());
  EXPECT_EQ(host.network->GetNetworkAliveState(), 0);
  client.Inside([&] { host.Start(); });
  WaitUntil([&] { return host.network->GetNetworkAliveState() == 2; });

  // The count includes all earlier statuses: the start tells the first, so the loss is the second
  // and the return the third. Only the router's end of the cable is switched, and the client has
  // to notice by itself.
  const auto seconds_until_status = [&](const std::string& link, size_t count) {
    router.Run("ip link set eth0 " + link);
    const base::TimeTicks begun = base::TimeTicks::Now();
    statuses.WaitFor(count);
    const double seconds = (base::TimeTicks::Now() - begun).InSecondsF();
    std::cout << "The link went " << link << ": told after " << seconds << " s\n";
    return seconds;
  };
  EXPECT_LT(seconds_until_status("down", 2), 20);
  EXPECT_EQ(host.network->GetNetworkAliveState(), 1);
  EXPECT_LT(seconds_until_status("up", 3), 10);
  EXPECT_EQ(host.network->GetNetworkAliveState(), 2);
  // The callback's numbers are not those of GetNetworkAliveState: a working network is told as 0
  // but has the state 2, while a lost one is 1 in both.
  EXPECT_THAT(statuses.WaitFor(3), ElementsAre(0, 1, 0));
}

}  // namespace
}  // namespace nettrans_testing
