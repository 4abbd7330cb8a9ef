// The core with the proxy of the environment, which lies on loopback.
#include <gmock/gmock.h>

#include "nettrans/network_impl.h"
#include "tests/nettrans/neighbourhood/test_client.h"
#include "tests/support/servers/tinyproxy.h"
#include "tests/support/stay_off_the_network.h"

namespace nettrans_testing {
namespace {

class SystemProxyTest : public testing::Test {
 protected:
  void SetUp() override {
    setenv("http_proxy", ("http://127.0.0.1:" + std::to_string(proxy_.port()) + "/").c_str(), 1);
  }
  void TearDown() override { test::StayOffTheNetwork(); }

  test::Tinyproxy proxy_;
};

TEST_F(SystemProxyTest, TakesThePlaceOfUdpAndOfTheRelayClient) {
  const Endpoint peer;
  TestClient client({});
  client->SetProxy({zenmo_network::kSystemProxy});
  client.Restart();
  WaitUntil([&] { return client->GetConnectType() == 5; });
  EXPECT_FALSE(client->IsUdpAvailable());
  const auto& planner = client->GetNetworkImpl()->planner();
  EXPECT_EQ(planner.proxies().chosen().address, Address("127.0.0.1", proxy_.port()));
  EXPECT_EQ(planner.MakeSendTypeBase(), 0x71008200u);

  client.LogIn(0);
  peer.Send(client.on_loopback(), "31 01 64 07 00 00 00");
  client.WaitForEarlierMessages();
  EXPECT_TRUE(peer.IsQuiet());

  // The next start looks again.
  test::StayOffTheNetwork();
  client.Restart();
  WaitUntil([&] { return planner.MakeSendTypeBase() == 0x71000000u; });
}

}  // namespace
}  // namespace nettrans_testing
