// Numbered commands and queries, from a host through the service and the real core.
#include <gmock/gmock.h>
#include <zlib.h>

#include "common/little_endian.h"
#include "nettrans/testing/command_server.h"
#include "nettrans/testing/text_bytes.h"
#include "platform/base/strings.h"
#include "tests/peerhost/requests/started_service.h"
#include "tests/support/servers/scripted_server.h"

namespace transfer {
namespace {

using base::StringPrintf;
using nettrans_testing::CommandServer;
using nettrans_testing::OneService;
using nettrans_testing::TextFromHex;
using nettrans_testing::TextOf;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

constexpr int kServiceOfCommand3 = 8;
const std::string kPayload = TextFromHex("1A00010203");
constexpr char kCommand3[] =
    R"({"serialID":"77","filterID":1001,"commandID":3,"msTimeout":20000,"retryTimes":0})";

nettrans_testing::Bytes Echo(const CommandServer::Request& request) { return request.payload; }

class Commands : public testing::Test {
 protected:
  CommandServer server_{&Echo};
  StartedService service_{OneService(kServiceOfCommand3, {{server_.item()}})};
  TestHost& host_ = service_.host;
};

TEST_F(Commands, TheHostLearnsHowOftenEachIsTried) {
  const TestHost::Answer notice = host_.Await(CC::kCommandRetryCounts);
  const base::ListValue* counts;
  ASSERT_TRUE(notice.json.GetList("commandRetry", &counts));
  ASSERT_EQ(counts->size(), 181u);
  EXPECT_EQ(*(*counts)[0].AsDictionary()->Find("retryCount"), base::Value(0));
  EXPECT_EQ(*(*counts)[3].AsDictionary()->Find("retryCount"), base::Value(3));
}

TEST_F(Commands, AReplyEndsItsCommandOnce) {
  host_.Send(C::kServerCommand, kCommand3, kPayload);
  const TestHost::Answer answer = host_.Await(C::kSyncReply);
  EXPECT_EQ(answer.text, R"({"result":0,"serialID":"77","type":75})");
  EXPECT_EQ(answer.body, kPayload);
  EXPECT_THAT(host_.Rest(), Not(Contains(HasSubstr("serialID"))));
}

TEST_F(Commands, RepliesThatNobodyWaitsForReachEveryOpenedSession) {
  TestHost second(service_.process.OpenSession());
  second.Rest();
  const std::string to_host =
      StringPrintf(R"({"serialID":"77","commandID":3,"msTimeout":20000,"host":16777343,"port":%d})",
                   server_.port());
  // A peer's message, which is none of the hosts' business, goes first.
  host_.Send(C::kCommandToHost, to_host, TextFromHex("3200010203"));
  host_.Send(C::kCommandToHost, to_host, kPayload);
  host_.Send(C::kServerCommandWithSerial, kCommand3, kPayload);
  for (TestHost* host : {&host_, &host_, &second, &second}) {
    const TestHost::Answer answer = host->Await(C::kAsyncReply);
    EXPECT_EQ(answer.Integer("commandID"), 26);
    EXPECT_EQ(answer.Integer("result"), 0);
    EXPECT_EQ(std::stoll(answer.String("serialID")) & 0xFFFFFFFF, 1001);
    EXPECT_EQ(answer.body, kPayload);
  }
}

TEST_F(Commands, APostTellsWhereItWent) {
  host_.Send(C::kPostToCommandServer,
             R"({"serialID":"5","filterID":1001,"commandID":3,"returnHost":true})", kPayload);
  EXPECT_EQ(host_.Await(CC::kReply).text,
            StringPrintf(R"({"ip":16777343,"port":%d,"serialID":"5","type":74})", server_.port()));
  EXPECT_EQ(TextOf(server_.WaitForRequests(1)[0].payload), kPayload);
}

TEST_F(Commands, NamesAreResolved) {
  for (const auto& [name, ip] :
       {std::pair{"localhost", 16777343}, {"a..b", -1}, {"127.0.0.200", -939523969}}) {
    host_.Send(C::kDNSQuery, StringPrintf(R"({"serialID":"5","domain":"%s"})", name));
    EXPECT_EQ(host_.Await(C::kDNSReply).text,
              StringPrintf(R"({"ip":%d,"result":0,"serialID":"5","type":65})", ip));
  }
}

TEST_F(Commands, TheCoreTellsItsState) {
  host_.Send(CC::kConnectType, R"({"serialID":"5"})");
  EXPECT_EQ(host_.Await(CC::kReply).Integer("connectType"), 1);

  host_.Send(CC::kQueryHostMap, R"({"serialID":"5","url_host":"unlisted","http_port":80})");
  EXPECT_THAT(host_.Await(CC::kHostMap).text,
              HasSubstr(R"("url_host_map":[{"header_host":"unlisted","host":"unlisted",)"
                        R"("http_port":80,"https_port":0}])"));

  host_.Send(TC::kQueryKey, R"({"keyid":7})");
  EXPECT_EQ(host_.Await(TC::kKeyInfo).text,
            R"({"alloc":false,"key":"","keyid":7,"succeeded":0,"type":94})");
}

TEST_F(Commands, ANatCheckAsksItsServerAndTellsWhatCameOfIt) {
  CommandServer checker;
  host_.Send(
      TC::kStartNatCheck,
      StringPrintf(R"({"check_server_ip":"127.0.0.1","check_server_port":%d})", checker.port()));
  const std::string request = TextOf(checker.WaitForRequests(1)[0].payload);
  EXPECT_EQ(request.size(), 34u);
  EXPECT_THAT(request, StartsWith(TextFromHex("300101001000")));
  EXPECT_EQ(host_.Await(TC::kNatTypeFound).Integer("nat_type"), 3) << "no host can log in";
}

TEST(Command, FailsBeforeTheStartAndAtASilentServer) {
  constexpr int kServiceOfCommand1 = 2;  // the one whose silent servers the core lists
  CommandServer silent;
  ServiceProcess service("", "nettrans.so");
  TestHost host(service.OpenSession());
  constexpr char kBrief[] = R"({"serialID":"5","filterID":1,"commandID":1,"msTimeout":500})";
  host.Send(C::kServerCommand, kBrief, kPayload);
  EXPECT_EQ(host.Await(C::kSyncReply).Integer("result"), 7);

  const base::TimeTicks before_start = base::TimeTicks::Now();
  StartCore(&host, OneService(kServiceOfCommand1, {{silent.item()}}));
  // On a busy machine a command may time out before it is sent.
  while (silent.WaitForRequests(0).empty()) {
    host.Send(C::kServerCommand, kBrief, kPayload);
    ASSERT_EQ(host.Await(C::kSyncReply).Integer("result"), 3);
  }

  const std::string listed = StringPrintf(R"("ip":16777343,"port":%d})", silent.port());
  host.Send(CC::kUnansweredServers, R"({"serialID":"5"})");
  EXPECT_THAT(host.Await(CC::kReply).text, HasSubstr(listed));
  host.Send(TC::kServerInfos, R"({"serialID":"5","filterID":1,"commandID":1})");
  EXPECT_THAT(host.Await(CC::kReply).text, HasSubstr(listed));

  // Nothing has arrived, so the time counts from the start.
  host.Send(TC::kStartInterval, R"({"serialID":"5"})");
  const int64_t interval = std::stoll(host.Await(TC::kReply).String("lastTimeInterval"));
  EXPECT_GT(interval, 0);
  EXPECT_LE(interval, (base::TimeTicks::Now() - before_start).InMicroseconds());
}

TEST(Command, TravelsByHttpInAFrame) {
  test::ScriptedServer server(test::HttpAnswer(200, "plain"));
  StartedService service(
      OneService(kServiceOfCommand3, {{{"127.0.0.1", "", 0, server.port(), 0}}}));
  service.host.Send(C::kHttpRequestByCommand, kCommand3, kPayload);
  EXPECT_EQ(service.host.Await(C::kSyncReply).body, "plain");
  service.host.Send(
      C::kHttpRequestWithHostPort,
      StringPrintf(R"({"serialID":"5","msTimeout":20000,"host":"127.0.0.1","port":%d})",
                   server.port()),
      kPayload);
  EXPECT_EQ(service.host.Await(C::kSyncReply).text, R"({"result":0,"serialID":"5","type":75})");

  const std::string frame = "010005000000CEDE70B9D4CFD1D3D1";
  const std::vector<test::HttpRequest> requests = server.WaitForRequests(2);
  EXPECT_EQ(requests[0].method + " " + requests[0].target, "GET /?content=" + frame);
  EXPECT_EQ(requests[1].method, "POST");
  EXPECT_EQ(requests[1].body, TextFromHex(frame));
}

TEST(Command, ReportsTheCountsOfChannelAndCore) {
  constexpr int kServiceOfCommand168 = 54;
  CommandServer server(&Echo);
  auto lists = OneService(kServiceOfCommand3, {{server.item()}});
  lists.merge(OneService(kServiceOfCommand168, {{server.item()}}));
  ServiceProcess service("", "nettrans.so");
  TestHost host(service.OpenSession());
  host.Send(CC::kGreeting);
  StartCore(&host, lists);
  host.Send(C::kServerCommand, kCommand3, kPayload);
  host.Await(C::kSyncReply);
  host.Send(TC::kIpcStatistics,
            R"({"serialID":"5","userID":7,"clientVersion":70000,"msTimeout":20000,
                                    "sendCount":"4","recvCount":"12abc"})");
  const std::string body = host.Await(C::kSyncReply).body;  // echoed

  ASSERT_THAT(body, StartsWith(TextFromHex("A800701107000000090000")));
  const auto* const bytes = reinterpret_cast<const uint8_t*>(body.data());
  ASSERT_EQ(zenmo::ReadLittleEndian<uint32_t>(bytes + 11), body.size() - 15);
  uint8_t text[1000];
  uLongf length = sizeof(text);
  ASSERT_EQ(uncompress(text, &length, bytes + 15, body.size() - 15), Z_OK);
  EXPECT_THAT(
      TextOf({text, length}),
      testing::MatchesRegex(
          R"(\{"callCount":"1","callSuccess":"1","clientIPCRecvId":"0","clientIPCSendCount":"4",)"
          R"("clientVersion":70000,"permillage":"1000","serviceIPCRecvId":"3",)"
          R"("serviceIPCSendCount":"[1-9][0-9]*","userID":7\})"));
}

}  // namespace
}  // namespace transfer
