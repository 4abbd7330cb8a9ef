// The order of providers, from a host through the service, the routers and a command server.
#include <atomic>

#include "nettrans/testing/command_server.h"
#include "nettrans/testing/text_bytes.h"
#include "platform/base/strings.h"
#include "tests/peerhost/requests/started_service.h"
#include "tests/peerhost/routes/routed_fixture.h"
#include "tests/support/waiting.h"

namespace transfer {
namespace {

using nettrans_testing::CommandServer;
using nettrans_testing::TextFromHex;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;

constexpr int kServiceOfCommand44 = 18;
// The failing replies further down each differ from this in one place: the first byte, a last byte
// left off, or the router's address.
constexpr char kProvider7[] = "900000000000C61201020700";
// With no router to ask about, "ip" is empty as well. After a failed lookup it still names the
// router.
constexpr char kNothingFound[] =
    R"({"ISPOrder":[],"ip":[],"result":false,"serialNumber":5,"type":98})";

// A service that doesn't measure its line, and a server that answers every lookup alike.
struct Lookups {
  explicit Lookups(const std::string& hex_reply = kProvider7)
      : server([reply = TextFromHex(hex_reply)](const CommandServer::Request&) {
          return nettrans_testing::Bytes(reply.begin(), reply.end());
        }) {
    WriteBandwidthFile("config=0");
    // The service starts only here, after the bandwidth file is written, which is why the member
    // is optional.
    service.emplace(nettrans_testing::OneService(kServiceOfCommand44, {{server.item()}}));
  }

  // Command 1 starts a job and 0 stops it. The default serial number 5 is the one in the expected
  // answers.
  void Control(int command, int serial = 5) {
    service->host.Send(TC::kISPOrder,
                       base::StringPrintf(R"({"serialNumber":%d,"command":%d})", serial, command));
  }
  std::string Answer() { return service->host.Await(TC::kISPOrder).text; }
  void StopAndExpectNoAnswer() {
    Control(0);
    EXPECT_THAT(service->host.Rest(), Not(Contains(HasSubstr("ISPOrder"))));
  }
  // Throws when a job that has ended leaves its thread.
  void WaitForNoThread() const {
    // The shell expands the star to every thread of the service. grep gives 0 while one thread's
    // whole name matches, so any other status ends the wait.
    const std::string threads = "/proc/" + std::to_string(service->process.id()) + "/task/*/comm";
    test::WaitUntil([&] { return system(("grep -qx TracertServer " + threads).c_str()) != 0; });
  }

  // Declared before the service, so it outlives it and can answer until the service has ended.
  CommandServer server;
  std::optional<StartedService> service;
};

using ProviderOrder = Routed;

TEST_F(ProviderOrder, AsksForTheLastSharedRouterOnceForASerialNumber) {
  SetTestServers();
  Lookups lookups;
  // A stop with no job running mustn't keep the next start from working.
  lookups.Control(0);  // of nothing
  lookups.Control(1);
  lookups.Control(1);
  EXPECT_EQ(lookups.Answer(),
            R"({"ISPOrder":[7],"ip":["33624774"],"result":true,"serialNumber":5,"type":98})");
  lookups.Control(1);
  lookups.StopAndExpectNoAnswer();
  // Four probes reach server A and four reach server B. The repeated starts, before and after the
  // answer, add none.
  EXPECT_EQ(Count("echoes"), 8);

  // On a busy machine the core may repeat a command.
  for (const CommandServer::Request& request : lookups.server.WaitForRequests(1)) {
    EXPECT_EQ(nettrans_testing::TextOf(request.payload),
              TextFromHex("A600F203E9030000000000C6120102"));
  }
  // A new serial number gets a job of its own, even after the stop of number 5.
  lookups.Control(1, 6);
  EXPECT_THAT(lookups.Answer(), HasSubstr(R"("result":true,"serialNumber":6)"));
  lookups.WaitForNoThread();
}

TEST_F(ProviderOrder, FailsWhileARouterIsUnresolved) {
  SetTestServers();
  for (const auto& [what, reply] : {std::pair{"another tag", "910000000000C61201020700"},
                                    {"cut short", "900000000000C612010207"},
                                    {"another router", "900000000000C61201030700"}}) {
    SCOPED_TRACE(what);
    Lookups lookups(reply);
    lookups.Control(1);
    // The traces did find the router, so "ip" names it although the lookup gave no provider.
    EXPECT_EQ(lookups.Answer(),
              R"({"ISPOrder":[],"ip":["33624774"],"result":false,"serialNumber":5,"type":98})");
  }
}

TEST_F(ProviderOrder, AsksNothingWithoutAPublicRouter) {
  const struct {
    const char* a;
    const char* b;
    int echoes;
  } cases[] = {{"", "", 0}, {kServerA, "", 0}, {kServerA, "10.0.0.1", 4}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.a) + " and " + c.b);
    SetTestServers(c.a, c.b);
    Lookups lookups;
    lookups.Control(1);
    EXPECT_EQ(lookups.Answer(), kNothingFound);
    EXPECT_TRUE(lookups.server.WaitForRequests(0).empty());
    EXPECT_EQ(Count("echoes"), c.echoes);
  }
}

TEST_F(ProviderOrder, AStopDuringTheTracesGivesNoAnswer) {
  SetTestServers();
  // Unanswered probes keep the traces busy long enough for the stop to meet them.
  for (int i = 0; i < 3; ++i) Silence(i);
  Lookups lookups;
  lookups.Control(1);
  WaitForEchoes(1);
  lookups.StopAndExpectNoAnswer();
  const int echoes = Count("echoes");
  EXPECT_LT(echoes, 8);
  lookups.WaitForNoThread();
  // The serial number is still 5. A stopped one isn't taken up again, so the count of echoes stays
  // as it was.
  lookups.Control(1);
  lookups.StopAndExpectNoAnswer();
  EXPECT_EQ(Count("echoes"), echoes);
}

// Both jobs of the first host wait for the lookup servers.
TEST_F(ProviderOrder, AStopDuringTheLookupsHoldsUpNobody) {
  SetTestServers();
  WriteBandwidthFile("config=0");
  std::atomic<bool> asked_for_provider{false}, asked_for_owners{false};
  // 166 is hex A6, the first byte of the provider request in the first test. Any other request is
  // taken as one for owners.
  CommandServer silent([&](const CommandServer::Request& request) {
    (request.payload[0] == 166 ? asked_for_provider : asked_for_owners) = true;
    return nettrans_testing::Bytes();
  });
  StartedService service(nettrans_testing::OneService(
      kServiceOfCommand44, std::vector<nettrans_testing::ServerGroup>(5, {silent.item()})));
  TestHost second(service.process.OpenSession());
  second.Rest();
  service.host.Send(TC::kISPOrder, R"({"serialNumber":5,"command":1})");
  service.host.Send(CC::kStartDetect, R"({"flags":4,"net_detect_config":{
      "www":{"url_list":[]},"cloud_download":{},"zenmo_service":{},
      "p2p":{"hash":"000102030405060708090A0B0C0D0E0F"}}})");
  test::WaitUntil([&] { return asked_for_provider && asked_for_owners; });

  // Taken before both stops, so the time covers everything until the second host has its reply. A
  // service that waited for either lookup would exceed the limit.
  const base::TimeTicks stopped = base::TimeTicks::Now();
  service.host.Send(TC::kISPOrder, R"({"serialNumber":5,"command":0})");
  service.host.Send(CC::kStopDetect);
  // Unlike a stop during the traces, one during the lookup is answered, with a false result.
  EXPECT_THAT(service.host.Await(TC::kISPOrder).text, HasSubstr(R"("result":false)"));
  service.host.Rest();  // so the service has begun with both
  second.Send(CC::kConnectType, R"({"serialID":"5"})");
  second.Await(CC::kReply);
  const base::TimeDelta answered = base::TimeTicks::Now() - stopped;
  EXPECT_LT(answered, base::TimeDelta::FromSeconds(2)) << "each lookup takes that and more";
  RecordProperty("answered_ms", answered.InMilliseconds());
}

}  // namespace
}  // namespace transfer
