#include <gmock/gmock.h>
#include <net/if.h>

#include "common/socket_address.h"
#include "nettrans/neighbourhood/probes/adapter_list.h"
#include "nettrans/neighbourhood/probes/routes.h"
#include "nettrans/proxy/system_proxy.h"
#include "tests/support/stay_off_the_network.h"
#include "tests/support/virtual_network.h"

namespace zenmo_network::detail {
namespace {

constexpr uint32_t kConnected = IFF_UP | IFF_RUNNING;

uint32_t Ip(const char* text) { return zenmo::StringToSockAddr(text); }

TEST(AdapterList, FindsTheLocalAndThePeerAddress) {
  const struct {
    std::vector<const char*> addresses;
    const char* local;
    const char* peer;
    ZNatType nat_type;
  } cases[] = {
      {{}, "1.1.1.1", "2.2.2.2", NT_SYMM},
      {{"192.168.1.5", "10.0.0.7"}, "10.0.0.7", "10.0.0.7", NT_UNKNOWN},
      {{"169.254.3.4", "192.168.1.5", "169.254.3.5"}, "192.168.1.5", "192.168.1.5", NT_UNKNOWN},
      {{"169.254.3.4"}, "169.254.3.4", "169.254.3.4", NT_UNKNOWN},
      {{"172.16.0.1", "172.31.0.1"}, "172.31.0.1", "172.31.0.1", NT_UNKNOWN},
      {{"172.32.0.1"}, "172.32.0.1", "172.32.0.1", NT_PUBLIC},
      {{"10.0.0.7", "198.51.100.3", "10.0.0.8"}, "10.0.0.8", "198.51.100.3", NT_PUBLIC},
      {{"198.51.100.3", "198.51.100.4"}, "1.1.1.1", "198.51.100.3", NT_PUBLIC},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.addresses));
    std::vector<NetworkAdapter> adapters = {
        {"lo", 1, kConnected | IFF_LOOPBACK, {}, {Ip("127.0.1.1")}},
        {"unplugged", 2, IFF_UP, {}, {Ip("203.0.113.9")}}};
    for (const char* ip : c.addresses) adapters.push_back({"eth", 3, kConnected, {}, {Ip(ip)}});
    LocalAddresses found{Ip("1.1.1.1"), Ip("2.2.2.2"), NT_SYMM};
    AdapterList(adapters).GetLocalAddresses(&found);
    EXPECT_EQ(zenmo::SockAddrToString(found.local_ip), c.local);
    EXPECT_EQ(zenmo::SockAddrToString(found.peer_ip), c.peer);
    EXPECT_EQ(found.nat_type, c.nat_type);
    EXPECT_EQ(AdapterList(adapters).IsNetworkAlive(), !c.addresses.empty());
  }
}

TEST(AdapterList, TakesTheFirstRealMacAddressAndBroadcastsOnAllThatAreOn) {
  std::vector<NetworkAdapter> adapters = {
      {"lo", 1, kConnected | IFF_LOOPBACK, {0, 0, 0, 0, 0, 0}, {Ip("127.0.0.1")}},
      {"off", 2, 0, {2, 0, 0, 0, 0, 2}, {Ip("10.2.0.1")}},
      {"vmnet8", 3, kConnected, {2, 0, 0, 0, 0, 3}, {Ip("10.3.0.1")}},
      {"vboxnet0", 4, kConnected, {2, 0, 0, 0, 0, 4}, {}},
      {"tun0", 5, kConnected, {}, {Ip("10.5.0.1"), Ip("10.5.1.130")}},
  };
  EXPECT_EQ(AdapterList(adapters).ReadMacAddress(), std::nullopt);
  adapters.push_back({"unplugged", 6, IFF_UP, {2, 0, 0, 0, 0, 6}, {}});
  adapters.push_back({"eth1", 7, kConnected, {2, 0, 0, 0, 0, 7}, {}});
  EXPECT_EQ(AdapterList(adapters).ReadMacAddress(), (MacAddress{2, 0, 0, 0, 0, 6}));
  EXPECT_THAT(AdapterList(adapters).BroadcastAddresses(),
              testing::ElementsAre(Ip("10.3.0.255"), Ip("10.5.0.255"), Ip("10.5.1.255")));
}

TEST(Routes, PreferTheAddressesNetworkToTheCheapestDefault) {
  const AdapterList adapters(
      {{"eth0", 2, kConnected}, {"wlan0", 3, kConnected}, {"unplugged", 4, IFF_UP}});
  const std::string table =
      "Iface Destination Gateway Flags RefCnt Use Metric Mask MTU Window IRTT\n"
      "unplugged 00000000 0109A8C0 0003 0 0 1 00000000 0 0 0\n"
      "wlan0 00000000 0108A8C0 0003 0 0 600 00000000 0 0 0\n"
      "eth0 00000000 0107A8C0 0003 0 0 99 00000000 0 0 0\n"
      "eth0 0000010A 0207A8C0 0003 0 0 0 0000FFFF 0 0 0\n"
      "wlan0 0000000A 0208A8C0 0003 0 0 0 000000FF 0 0 0\n"
      "wlan0 0008A8C0 00000000 0001 0 0 0 00FFFFFF 0 0 0\n"
      "unplugged 0009A8C0 00000000 0001 0 0 0 00FFFFFF 0 0 0\n";
  const Route by_default{2, Ip("192.168.7.1")};
  EXPECT_EQ(FindRoute(Ip("192.168.8.9"), table, adapters), (Route{3, 0}));
  EXPECT_EQ(FindRoute(Ip("10.1.2.3"), table, adapters), (Route{3, Ip("192.168.8.2")}));
  EXPECT_EQ(FindRoute(Ip("192.168.9.9"), table, adapters), by_default);
  EXPECT_EQ(FindRoute(0, table, adapters), by_default);
  EXPECT_EQ(FindRoute(Ip("10.1.2.3"), "", adapters), std::nullopt);
}

TEST(NetworkAliveProbe, NoticesAPulledCable) {
  SKIP_WITHOUT_NAMESPACES();
  test::VirtualNetwork network;
  const test::VirtualHost& host = network.AddHost();
  const test::VirtualHost& router = network.AddHost();
  const auto inside = host.Enter();
  const uint32_t server = Ip("198.51.100.1");
  NetworkAliveProbe probe(server);
  EXPECT_FALSE(probe.Check());

  network.Connect(host, {"eth0", "192.168.7.2/24"}, router, {"lan", "192.168.7.1/24"});
  EXPECT_EQ(FindRoute(server), std::nullopt);
  EXPECT_TRUE(probe.Check());
  host.Run("ip route add default via 192.168.7.1");
  EXPECT_EQ(FindRoute(server), (Route{if_nametoindex("eth0"), Ip("192.168.7.1")}));

  router.Run("ip link set dev lan down");
  host.WaitForLink("eth0", false);
  EXPECT_TRUE(probe.alive());
  EXPECT_FALSE(probe.Check());
  EXPECT_FALSE(probe.alive());
}

TEST(SystemProxy, IsReadFromTheEnvironment) {
  TProxy proxy;
  EXPECT_FALSE(ReadSystemProxy(&proxy));
  const struct {
    const char* variable;
    const wchar_t* host;
    int32_t port;
  } cases[] = {
      {"http://proxy.example:3128/", L"proxy.example", 3128},
      {"HTTP://name:p@ss:1@10.0.0.1:8080/a:2@b", L"10.0.0.1", 8080},
      {" proxy\t\r\n", L"proxy", 80},
      {"ftp=other:21 http=proxy:8080 https=third:443", L"proxy", 8080},
      {"proxy:81x", L"proxy", 81},
      {"proxy:x", L"", 0},
      {"proxy:", L"", 0},
      {"proxy:0", L"", 0},
      {"socks5://proxy:1080", L"", 0},
      {"https://proxy:443", L"", 0},
      {"http://", L"", 0},
      {"", L"", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.variable);
    setenv("http_proxy", c.variable, 1);
    EXPECT_EQ(ReadSystemProxy(&proxy), c.port != 0);
    EXPECT_EQ(proxy.host, c.host);
    EXPECT_EQ(proxy.port, c.port);
  }
  test::StayOffTheNetwork();
}

}  // namespace
}  // namespace zenmo_network::detail
