// A core that starts before its machine has a network.
#include <gmock/gmock.h>

#include "nettrans/network_impl.h"
#include "nettrans/testing/configuration_server.h"
#include "tests/nettrans/upkeep/own_process.h"
#include "tests/support/virtual_network.h"

namespace nettrans_testing {
namespace {

TEST(LateCable, MakesTheCoreReadyAndFoundByItsPeers) {
  SKIP_WITHOUT_NAMESPACES();
  // The second run gives the client another interface with an address from the beginning, so that
  // eth0 is not its first network.
  if (!ChildArgument()) {
    RunAsChild("");
    RunAsChild("192.168.122.1");  // the address of a virtual machine's bridge
    return;
  }

  test::VirtualNetwork network;
  const test::VirtualHost& lan = network.AddSwitch();
  const test::VirtualHost& client = network.AddHost();
  const test::VirtualHost& peer = network.AddHost();
  const test::VirtualHost& server = network.AddHost();
  network.Plug(peer, {"eth0", "192.168.7.3/24"}, lan);
  network.Plug(server, {"eth0", "192.168.7.1/24"}, lan);
  // It listens on loopback alone.
  server.Run("echo 1 > /proc/sys/net/ipv4/conf/all/route_localnet");
  // Packets for the server's outer address are turned to loopback. Without route_localnet the
  // kernel would discard them, as they come from another machine.
  server.AddRules(
      "table ip server { chain in { type nat hook prerouting priority -100; "
      "ip daddr 192.168.7.1 dnat to 127.0.0.1; }; }");
  std::optional<ConfigurationServer> lists;
  server.Inside([&] {
    lists.emplace(ListsReply{OneService(8, {{{"192.168.7.1", "", 5000, 0, 0}}})});
  });
  setenv("ZENMO_LAN_PORTS", "8000", 1);
  NetworkHost other = peer.Inside([] { return NetworkHost("peer", {}); });
  peer.Inside([&] { other.Start(); });

  // Keeps the port of the configuration server and puts the address in front that the client can
  // reach.
  setenv("ZENMO_CONFIGURATION_HOST",
         ("192.168.7.1" + lists->host().substr(lists->host().find(':'))).c_str(), 1);
  // The cable is in, but the interface has no address yet.
  network.Plug(client, {"eth0"}, lan);
  const std::string bridge = *ChildArgument();
  if (!bridge.empty()) {
    network.Connect(client, {"virbr0", bridge + "/24"}, network.AddHost(), {"eth0"});
  }
  const scoped_refptr<INetwork> late = CreateNetwork();
  late->SetConfig({WorkFolder("without lists").value(), 27000, 1002});
  client.Inside([&] { late->Start(); });
  WaitUntil([&] { return late->IsStarted(); });
  EXPECT_EQ(late->GetLocalIP(), zenmo::StringToSockAddr(bridge));

  // A mark to see whether the core starts afresh: without the bridge the local address changes and
  // the type must fall back to unknown, while with it the address stays and so does the 1.
  late->SetNatType(1);
  client.Run("ip address add 192.168.7.2/24 dev eth0");
  const base::TimeTicks begun = base::TimeTicks::Now();
  const uint32_t ip = zenmo::StringToSockAddr("192.168.7.2");
  // The core must first get its lists over the new address, then be recognised by the peer on the
  // same network. Both share the limit of ten seconds.
  WaitUntil([&] { return late->GetTryCount(3) > 0; });
  WaitUntil([&] { return other.network->GetNetworkImpl()->neighbourhood().IsLanPeer(ip); });
  EXPECT_LT((base::TimeTicks::Now() - begun).InSeconds(), 10);
  EXPECT_EQ(late->GetLocalIP(), bridge.empty() ? ip : zenmo::StringToSockAddr(bridge));
  EXPECT_EQ(late->GetNatType(), bridge.empty() ? zenmo_network::NT_UNKNOWN : 1);
  late->Stop();
}

}  // namespace
}  // namespace nettrans_testing
