#include "nettrans/commands/command_planner.h"

#include <gmock/gmock.h>

#include "nettrans/ack/command_service_table.h"
#include "nettrans/testing/servers_file.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

using nettrans_testing::OneService;
using testing::ElementsAre;

// "host:port/send type/time limit"
std::vector<std::string> Plan(const CommandPlanner& planner, int32_t command_id, int32_t length) {
  std::vector<std::string> plan;
  for (const CommandAttempt& a : planner.BuildAttemptPlan(0, command_id, length)) {
    plan.push_back(
        base::StringPrintf("%s:%d/%x/%d", a.host.c_str(), a.port, a.sendType, a.timeoutMs));
  }
  return plan;
}

class CommandPlannerTest : public testing::Test {
 protected:
  // One server with an address and one with a name.
  void Serve(int32_t command_id) {
    servers_.SetServiceLists(OneService(ServiceOfCommand(command_id),
                                        {{{"1.1.1.1", "", 10, 11, 0}}, {{"name", "", 20, 21, 0}}}));
  }

  Servers servers_;
  ProxyRoute proxies_;
  CommandPlanner planner_{&servers_, &proxies_};
};

TEST_F(CommandPlannerTest, TriesUdpTwiceAndThenHttp) {
  Serve(3);
  EXPECT_THAT(Plan(planner_, 3, 100),
              ElementsAre("1.1.1.1:10/70000003/3000", "1.1.1.1:10/70000003/3000",
                          "1.1.1.1:11/71000001/6000", "name:21/71000001/6000"));
  EXPECT_EQ(planner_.GetTryCount(3), 6);
  proxies_.set_relays_udp(true);
  EXPECT_EQ(Plan(planner_, 3, 100)[0], "1.1.1.1:10/70000203/3000");
  EXPECT_THAT(Plan(planner_, 4, 100), ElementsAre());
  EXPECT_EQ(planner_.GetTryCount(4), 0);
}

TEST_F(CommandPlannerTest, WaitsForNoDatagramsToAServerWithoutAPortForThem) {
  servers_.SetServiceLists(OneService(ServiceOfCommand(3), {{{"1.1.1.1", "", 0, 11, 0}}}));
  EXPECT_THAT(Plan(planner_, 3, 100), ElementsAre("1.1.1.1:11/71000001/6000"));
}

TEST_F(CommandPlannerTest, TriesHttpFirstWhereUdpIsClosed) {
  Serve(3);
  proxies_.Choose({kHttpProxy});
  planner_.SetHttpGateway({zenmo::StringToSockAddr("9.9.9.9"), 99});
  EXPECT_THAT(Plan(planner_, 3, 100),
              ElementsAre("1.1.1.1:11/71000001/6000", "1.1.1.1:11/71000001/6000",
                          "1.1.1.1:10/70000003/3000", "name:21/71000001/6000",
                          "name:21/71000001/6000", "9.9.9.9:99/71000001/6000"));
  EXPECT_EQ(planner_.GetTryCount(3), 7);
}

TEST_F(CommandPlannerTest, SendsSomeCommandsByUdpAlone) {
  Serve(128);
  proxies_.Choose({kHttpProxy, L"1.2.3.4", 80});
  EXPECT_THAT(Plan(planner_, 128, 100),
              ElementsAre("1.1.1.1:10/70000003/3000", "1.1.1.1:10/70000003/3000",
                          "name:20/70000003/3000", "name:20/70000003/3000"));
  EXPECT_EQ(planner_.GetTryCount(128), 4);
}

// Whoever draws command 35 to an address of their own would read what users send.
TEST_F(CommandPlannerTest, FollowsOnlyListedServersForCommand35) {
  Serve(35);
  planner_.OnCommand35({zenmo::StringToSockAddr("6.6.6.6"), 66});
  EXPECT_EQ(planner_.GetServersForCommand(0, 35)[0].host, "1.1.1.1");
  servers_.SetServiceLists(
      OneService(23, {{{"1.1.1.1", "", 10, 0, 0}, {"2.2.2.2", "", 20, 0, 0}}}));
  planner_.OnCommand35({zenmo::StringToSockAddr("2.2.2.2"), 22});
  const ServerEntry first = planner_.GetServersForCommand(0, 35)[0];
  EXPECT_EQ(first.host, "2.2.2.2");
  EXPECT_EQ(first.udpPort, 22);
}

TEST(TransmissionType, SuitsTheCommandAndItsLength) {
  const struct {
    int32_t command;
    int32_t length;
    int32_t type;
  } cases[] = {
      {3, 1400, 3},        {3, 1401, 4},          {11, 100, 2},        {46, 1401, 4},
      {13, 100, 4},        {122, 30720, 4},       {122, 30721, 0},     {96, 10, 4},
      {0x70000002, 10, 2}, {0x71000001, 1500, 1}, {0x70000004, 10, 4},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.command << ", " << c.length);
    EXPECT_EQ(TransmissionTypeOf(c.command, c.length), c.type);
  }
  SetTransmissionOverride(1);
  EXPECT_EQ(TransmissionTypeOf(96, 10), 0);
  SetTransmissionOverride(0);
}

}  // namespace
}  // namespace zenmo_network::detail
