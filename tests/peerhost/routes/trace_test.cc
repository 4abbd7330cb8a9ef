// Echoes and route traces, from the socket up to the host's answer.
#include <filesystem>
#include <set>

#include "common/socket_address.h"
#include "peerhost/isp/icmp.h"
#include "platform/base/strings.h"
#include "tests/peerhost/routes/routed_fixture.h"
#include "tests/peerhost/service_process.h"
#include "tests/support/waiting.h"

namespace transfer {
namespace {

using base::StringPrintf;
using base::TimeDelta;
using base::TimeTicks;
using testing::HasSubstr;

constexpr char kWholeRoute[] = R"(["16777226","33559238","33624774","33690310"])";

struct Service {
  // The length is the highest number of hops to try: 2 ends the list after router 1, and 0 gives
  // an empty one.
  void StartTrace(const std::string& target, int length, int serial = 5) {
    host.Send(TC::kTracert, StringPrintf(R"({"serialNumber":%d,"host":"%s","length":%d})", serial,
                                         target.c_str(), length));
  }
  void ExpectTrace(const std::string& target, int length, const std::string& hops) {
    StartTrace(target, length);
    EXPECT_EQ(host.Await(TC::kTracert).text, R"({"host":")" + target + R"(","result":)" + hops +
                                                 R"(,"serialNumber":5,"type":114})");
  }

  // The process has to come before the host, whose session is opened from it and closes before the
  // service is ended.
  ServiceProcess process{"", "nettrans.so"};
  TestHost host{process.OpenSession()};
};

// The parameter says whether the system allows true echoes.
class Echoes : public Routed, public testing::WithParamInterface<bool> {
 protected:
  void SetUp() override {
    Routed::SetUp();
    // After a skip there is no home host to change.
    if (!IsSkipped() && GetParam()) AllowTrueEchoes();
  }
};
INSTANTIATE_TEST_SUITE_P(, Echoes, testing::Bool(),
                         [](const auto& info) { return info.param ? "Icmp" : "Udp"; });

TEST_P(Echoes, ATraceFindsTheHopsThatTracerouteShows) {
  Service service;
  service.ExpectTrace(kServerA, 8, kWholeRoute);
  service.ExpectTrace(kServerA, 2, R"(["16777226","33559238"])");
  service.ExpectTrace(kServerA, 0, "[]");
  for (const char* invalid : {"localhost", "", "0.0.0.0", "255.255.255.255"}) {
    service.ExpectTrace(invalid, 8, "[]");
  }
  // Four probes for the whole route and two for the short one. This is counted before traceroute
  // runs, as its probes would count too.
  EXPECT_EQ(Count("echoes"), 6);
  EXPECT_EQ(Count("icmp_echoes"), GetParam() ? 6 : 0);

  std::string shown;
  // One probe per hop, one at a time, with numeric addresses. awk drops the heading and keeps the
  // address column.
  const std::string oracle = "traceroute -n -q1 -N1 198.18.2.2 | awk 'NR > 1 { print $2 }'";
  for (const std::string& hop : base::SplitString(home().Run(oracle), '\n')) {
    if (hop.empty()) continue;
    shown += (shown.empty() ? "[\"" : ",\"") + std::to_string(zenmo::StringToSockAddr(hop)) + "\"";
  }
  EXPECT_EQ(shown + "]", kWholeRoute);
}

TEST_P(Echoes, ASilentRouterCostsAnAttemptAndThreeSeconds) {
  Silence(1);
  Service service;
  const TimeTicks start = TimeTicks::Now();
  service.StartTrace(kServerA, 3, 6);
  service.StartTrace(kServerA, 8, 7);
  // Both traces run at once and may end in either order, hence a set.
  std::set<std::string> answers;
  for (int i = 0; i < 2; ++i) answers.insert(service.host.Await(TC::kTracert).text);
  EXPECT_GE(TimeTicks::Now() - start, TimeDelta::FromSeconds(3));
  // The silent hop is left out of the list but uses up one of the allowed attempts: length 3
  // yields only routers 0 and 2, while length 8 goes on to the server.
  EXPECT_THAT(answers, testing::UnorderedElementsAre(
                           HasSubstr(R"(["16777226","33624774"],"serialNumber":6)"),
                           HasSubstr(R"(["16777226","33624774","33690310"],"serialNumber":7)")));
}

TEST_P(Echoes, TwoHopsMayHaveOneAddress) {
  // Router 1 rewrites the sender of router 2's answers to its own address, so 33559238 comes
  // twice. A trace must neither merge equal neighbours nor take them for the end.
  router(1).AddRules(R"(table ip disguise {
    chain pass { type filter hook forward priority 0; ip saddr 198.18.1.2 ip saddr set 198.18.0.2; }
  })");
  Service().ExpectTrace(kServerA, 8, R"(["16777226","33559238","33559238","33690310"])");
}

TEST_P(Echoes, ARefusalEndsTheRoute) {
  constexpr char kUpToRouter1[] = R"(["16777226","33559238"])";
  Service service;
  // This /24 is narrower than the /23 route, so it wins for server A and leaves server B
  // reachable.
  router(1).Run("ip route add prohibit 198.18.2.0/24");
  service.ExpectTrace(kServerA, 8, kUpToRouter1);
  router(1).AddRules(R"(table ip firewall {
    chain pass { type filter hook forward priority 0; reject with icmp type admin-prohibited; }
  })");
  // Router 1 has already answered as a hop when its firewall refuses the next probe. It is still
  // listed once.
  service.ExpectTrace(kServerB, 8, kUpToRouter1);
  service.ExpectTrace("10.0.0.99", 2, "[]");  // this machine itself says that nobody is there
}

TEST_P(Echoes, APingCountsOnlyTheTargetsAnswer) {
  zenmo_network::IcmpPingResult ping;
  ASSERT_TRUE(zenmo_network::IcmpPing("198.18.1.2", &ping));
  // Router 2 sends its reply with 64, and routers 1 and 0 each take one off.
  EXPECT_EQ(ping.time_to_live, 62);
  EXPECT_EQ(Count("pings"), 1);

  // The refusal comes from the pinged address itself, so it proves that the target was reached.
  // For the trace it makes router 2 the third and last hop.
  router(2).AddRules(R"(table ip firewall {
    chain in { type filter hook input priority 0; reject with icmp type admin-prohibited; }
  })");
  EXPECT_TRUE(zenmo_network::IcmpPing("198.18.1.2", &ping)) << "the target's own refusal";
  zenmo_network::Route hops;
  zenmo_network::IcmpTraceRoute("198.18.1.2", 8, &hops, {});
  EXPECT_EQ(hops.size(), 3u);

  // Port unreachable is also what a reached host says to a UDP probe. Only the sender's address
  // shows that router 1 spoke here, not the target.
  router(1).AddRules(R"(table ip firewall {
    chain pass { type filter hook forward priority 0; reject with icmp type port-unreachable; }
  })");
  EXPECT_FALSE(zenmo_network::IcmpPing(kServerA, &ping)) << "a firewall's refusal";
  EXPECT_FALSE(zenmo_network::IcmpPing("198.19.0.1", &ping)) << "no such network";
  // With a time to live of 1 the ping expires at router 0, one hop before its target.
  home().Run("echo 1 > /proc/sys/net/ipv4/ip_default_ttl");
  EXPECT_FALSE(zenmo_network::IcmpPing("198.18.0.2", &ping)) << "a router's time exceeded";
}

TEST_F(Routed, ATraceSendsNoMoreThan255Probes) {
  // Priority 10 comes after the counters' 0, so the probes are counted before they are dropped.
  home().AddRules(R"(table ip firewall {
    chain out { type filter hook output priority 10; ip daddr 198.18.0.0/15 drop; }
  })");  // each fails at once
  Service().ExpectTrace(kServerA, -1, "[]");
  EXPECT_EQ(Count("echoes"), 255);
}

TEST_F(Routed, AHostThatVanishesDuringTracesEndsTheService) {
  for (int i = 0; i < 3; ++i) Silence(i);
  Service service;
  for (int serial = 0; serial < 5; ++serial) service.StartTrace("198.18.2.99", 30, serial);
  WaitForEchoes(5);
  service.host.Leave();
  const TimeTicks left = TimeTicks::Now();
  EXPECT_EQ(service.process.WaitForExitCode(), 0);
  EXPECT_LT(TimeTicks::Now() - left, TimeDelta::FromSeconds(2)) << "a probe waits for 3 s";
}

TEST(Traces, ToLoopbackLeaveNoThreadOrDescriptor) {
  Service service;
  const auto entries = [&](const char* folder) {
    const std::string path = StringPrintf("/proc/%d/%s", service.process.id(), folder);
    return std::distance(std::filesystem::directory_iterator(path), {});
  };
  service.ExpectTrace("127.0.0.1", 8, R"(["16777343"])");
  const auto threads = entries("task");
  const auto descriptors = entries("fd");

  // 200 traces in all, so even one thread or descriptor left behind by each would stand out.
  for (int round = 0; round < 10; ++round) {
    for (int i = 0; i < 20; ++i) service.StartTrace("127.0.0.1", 8, i);
    for (int i = 0; i < 20; ++i) {
      ASSERT_THAT(service.host.Await(TC::kTracert).text, HasSubstr(R"("result":["16777343"])"));
    }
  }
  // The system lists a thread a moment longer than its join takes.
  EXPECT_TRUE(
      test::Eventually([&] { return entries("task") <= threads && entries("fd") <= descriptors; }));
}

}  // namespace
}  // namespace transfer
