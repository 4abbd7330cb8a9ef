/*
 * Builds a virtual network of a home host, three routers in a row and two servers, and moves the
 * test into the home host. Setup goes from cables to routes to packet counters and enters last.
 * From then on the tests change the running network through firewall rules and settings, and read
 * the counters to learn what was sent. Environment variables and a file carry settings to the
 * services.
 */
#include "tests/peerhost/routes/routed_fixture.h"

#include <stdexcept>

#include "common/data_folder.h"
#include "peerhost/testing/test_host.h"
#include "platform/base/files.h"
#include "tests/support/stay_off_the_network.h"
#include "tests/support/waiting.h"

namespace transfer {

// After a skip home_ is still null, so a derived SetUp must check IsSkipped() before it uses
// home().
void Routed::SetUp() {
  SKIP_WITHOUT_NAMESPACES();
  test::VirtualNetwork& network = network_.emplace();
  home_ = &network.AddHost();
  for (int i = 0; i < 3; ++i) routers_.push_back(&network.AddHost());
  const test::VirtualHost& a = network.AddHost();
  const test::VirtualHost& b = network.AddHost();
  network.Connect(home(), {"up0", "10.0.0.2/24"}, router(0), {"down0", "10.0.0.1/24"});
  network.Connect(router(0), {"up0", "198.18.0.1/24"}, router(1), {"down0", "198.18.0.2/24"});
  network.Connect(router(1), {"up0", "198.18.1.1/24"}, router(2), {"down0", "198.18.1.2/24"});
  network.Connect(router(2), {"up0", "198.18.2.1/24"}, a, {"down0", "198.18.2.2/24"});
  network.Connect(router(2), {"up1", "198.18.3.1/24"}, b, {"down0", "198.18.3.2/24"});

  // Linux limits how often it sends ICMP errors. Without this, quick traces would lose hops.
  const std::string answer_always = "echo 0 > /proc/sys/net/ipv4/icmp_ratelimit && ";
  home().Run("ip route add default via 10.0.0.1");
  router(0).Run(answer_always + "ip route add 198.18.0.0/16 via 198.18.0.2");
  router(1).Run(answer_always + "ip route add 10.0.0.0/24 via 198.18.0.1 && " +
                "ip route add 198.18.2.0/23 via 198.18.1.2");
  router(2).Run(answer_always + "ip route add 10.0.0.0/24 via 198.18.1.1");
  a.Run(answer_always + "ip route add default via 198.18.2.1");
  b.Run(answer_always + "ip route add default via 198.18.3.1");
  for (const test::VirtualHost* each : routers_) each->ForwardPackets();

  // The /15 takes in 198.18 and 198.19 but not 10.0.0.x. Length 1052 is 1024 bytes of data, 8 of
  // ICMP or UDP header and 20 of IP header.
  home().AddRules(R"(table ip sent {
    counter echoes {}
    counter icmp_echoes {}
    counter pings {}
    chain out {
      type filter hook output priority 0
      ip daddr 198.18.0.0/15 counter name echoes
      ip daddr 198.18.0.0/15 icmp type echo-request counter name icmp_echoes
      ip daddr 198.18.1.2 ip length 1052 counter name pings
    }
  })");
  // Declared after network_, the visit ends before the network does.
  inside_.emplace(home());
}

void Routed::TearDown() {
  test::StayOffTheNetwork();
  WriteBandwidthFile("");
}

void Routed::AllowTrueEchoes() const {
  // Linux opens ICMP datagram sockets to groups in this range, here just the test's own.
  home().Run("echo $(id -g) $(id -g) > /proc/sys/net/ipv4/ping_group_range");
}

void Routed::Silence(int router_number) const {
  // The output hook sees only what the router itself sends, so its errors vanish while forwarded
  // packets pass.
  router(router_number).AddRules(R"(table ip silence {
    chain out { type filter hook output priority 0; ip protocol icmp drop; }
  })");
}

void Routed::SetTestServers(const char* a, const char* b) const {
  // A service gets a copy of the environment when it starts, so a later change doesn't reach it.
  setenv("ZENMO_TEST_SERVER_A", a, 1);
  setenv("ZENMO_TEST_SERVER_B", b, 1);
}

int Routed::Count(const std::string& counter) const {
  const std::string listing = home().Run("nft list counter ip sent " + counter);
  // From "packets 12 bytes 336" this reads 12: the 8 skips "packets " and stoi stops at the blank.
  return std::stoi(listing.substr(listing.find("packets ") + 8));
}

void Routed::WaitForEchoes(int count) const {
  test::WaitUntil([&] { return Count("echoes") >= count; });
}

void WriteBandwidthFile(const std::string& lines) {
  const base::FilePath folder = GetDataFolder(L"network_log");
  base::DeleteFile(folder, true);
  if (lines.empty()) return;
  base::CreateDirectory(folder);
  base::ReplaceFile(folder.Append(L"network_bandwidth_test.ini"), "[bandwidth]\n" + lines + "\n");
}

}  // namespace transfer
