// The core as a client behind NAT, on loopback; the test plays servers and relays.
#include <gmock/gmock.h>

#include "tests/nettrans/neighbourhood/test_client.h"

namespace nettrans_testing {
namespace {

using testing::MatchesRegex;
using zenmo_network::IpRequestStats;

const std::string kRegister = "31 01 64 E9 03 00 00";
const std::string kAccepted = "31 01 65 D2 07 00 00";
const std::string kClosing = "31 01 66 D2 07 00 00";
const std::string kKeepAlive = "31 01 68 E9 03 00 00";
constexpr base::TimeDelta kRound = Milliseconds(10);

class RelayRegistrationTest : public testing::Test {
 protected:
  void LogIn(NeighbourhoodTimes times, int32_t nat_type = 3) {
    times.relay_round = kRound;
    client_.emplace(TestClient::Options{.server = server_.address(), .times = times});
    client_->LogIn(nat_type);
  }
  void Offer(std::initializer_list<const Endpoint*> relays) {
    std::string answer = "00 00";
    for (const Endpoint* relay : relays) answer += " " + ToHex(relay->address());
    server_.Answer(server_.ReceiveNext("89 00"), answer);
  }
  void Tell(const Endpoint& from, const std::string& hex) {
    from.Send(client_->on_loopback(), hex);
  }
  void ExpectAnnounced(const Endpoint& relay, const std::string& user = "E9 03 00 00") {
    EXPECT_EQ(server_.ReceiveNext("42 00").hex,
              "42 00 " + user + " 03 00 00 00 " + ToHex(relay.address()));
  }
  IpRequestStats TakeStats() {
    IpRequestStats stats;
    (*client_)->TakeIpRequestStats(&stats);
    return stats;
  }

  Endpoint server_;
  Endpoint first_{"127.0.0.2"};
  Endpoint second_{"127.0.0.3"};
  Endpoint third_{"127.0.0.4"};
  std::optional<TestClient> client_;
};

TEST_F(RelayRegistrationTest, RegistersWithTheLastCandidateAndMovesOnWhenItCloses) {
  LogIn({.relay_retry = kNever, .keep_alive = kNever});
  Offer({&first_, &second_, &third_});
  EXPECT_EQ(third_.Receive().hex, kRegister);

  // Strangers can neither accept it nor send it away.
  Tell(first_, kAccepted);
  Tell(first_, kClosing);
  Tell(third_, "31 01 66 D2 07 00");
  // The relay's port is the one that it answers from.
  const Endpoint other_port("127.0.0.4");
  Tell(other_port, kAccepted);
  ExpectAnnounced(other_port);
  EXPECT_TRUE(second_.IsQuiet());

  Tell(third_, kAccepted);  // nothing new to announce
  Tell(third_, kClosing);
  EXPECT_EQ(second_.Receive().hex, kRegister);
  Tell(second_, kAccepted);
  ExpectAnnounced(second_);

  (*client_)->SetUserID(1002);
  Tell(second_, kAccepted);
  ExpectAnnounced(second_, "EA 03 00 00");

  const IpRequestStats stats = TakeStats();
  EXPECT_EQ(stats.ipRequest, 1u);
  EXPECT_EQ(stats.ipRequestSuccess, 1u);
  EXPECT_EQ(stats.sendProxyToServer, 3u);
  // No time counts twice, however often it is taken.
  IpRequestStats later;
  WaitUntil([&] { return (later = TakeStats()).keepAliveTime > stats.keepAliveTime + 20; });
  EXPECT_EQ(later.sendProxyToServer, 0u);
  EXPECT_EQ(later.registerTime, stats.registerTime);
  EXPECT_NEAR(later.requestWNetIPTime + later.registerTime + later.keepAliveTime, later.liveTime,
              3);
}

TEST_F(RelayRegistrationTest, BeginsAgainAfterARestartWithWhatWasToldBefore) {
  LogIn({});
  Offer({});
  client_->Restart();
  (*client_)->SetNatType(3);  // the machine's own address may count as public
  Offer({});
}

TEST_F(RelayRegistrationTest, AsksEachSilentCandidateTwiceAndThenTheServerAgain) {
  LogIn({.relay_retry = Milliseconds(100)});
  Offer({&first_});
  EXPECT_EQ(first_.Receive().hex, kRegister);
  EXPECT_EQ(first_.Receive().hex, kRegister);
  Offer({&second_, &second_, &second_, &third_});
  EXPECT_EQ(second_.Receive().hex, kRegister);
  EXPECT_TRUE(first_.IsQuiet());
  EXPECT_TRUE(third_.IsQuiet());
}

TEST_F(RelayRegistrationTest, LosesNoTimeWithCandidatesThatAreNone) {
  LogIn({.relay_retry = kNever});
  // Behind one that is named, one of address 0 and one that is missing.
  server_.Answer(server_.Receive(), "00 00 " + ToHex(first_.address()) + " 00 00 00 00 58 1B 7F");
  EXPECT_EQ(first_.Receive().hex, kRegister);
  EXPECT_EQ(TakeStats().ipAddressInvalid, 1u);
}

TEST_F(RelayRegistrationTest, KeepsAliveWhileTheRelayAnswers) {
  LogIn({.relay_retry = kNever, .keep_alive = Milliseconds(20)});
  Offer({&first_, &first_, &first_});
  first_.Answer(first_.Receive(), kAccepted);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(first_.Receive().hex, kKeepAlive);
    Tell(first_, "31 01 69 D2 07 00 00");
  }
}

TEST_F(RelayRegistrationTest, RegistersAgainWhenOnlyStrangersAnswerItsKeepAlive) {
  LogIn({.relay_retry = Milliseconds(300), .keep_alive = Milliseconds(20)});
  Offer({&first_, &first_, &first_});
  first_.Answer(first_.Receive(), kAccepted);
  first_.ReceiveNext(kKeepAlive);
  Tell(first_, "31 01 69 D3 07 00 00");
  Tell(second_, "31 01 69 D2 07 00 00");
  EXPECT_EQ(first_.Receive().hex, kRegister);
}

TEST_F(RelayRegistrationTest, UsesUpCandidatesWithoutRegisteringUnlessTheNatTypeIs3Or4) {
  LogIn({.relay_retry = kNever}, 2);
  Offer({&first_, &first_, &first_});
  const Endpoint::Datagram again = server_.Receive();
  EXPECT_TRUE(first_.IsQuiet());
  client_->LogIn(4);
  const std::string relay = " " + ToHex(first_.address());
  server_.Answer(again, "00 00" + relay + relay + relay);
  EXPECT_EQ(first_.Receive().hex, kRegister);
}

TEST_F(RelayRegistrationTest, PausesAfterThreeAnswersWithoutCandidates) {
  const base::TimeDelta pause = Milliseconds(400);
  const base::TimeTicks before = base::TimeTicks::Now();
  LogIn({.obtain_pause = pause});
  for (int i = 0; i < 7; ++i) {
    const Endpoint::Datagram request = server_.Receive();
    EXPECT_THAT(request.hex, MatchesRegex("89 00 F2 03 E9 03 00 00( [0-6].){3}"));
    EXPECT_GE(base::TimeTicks::Now() - before, pause * (i / 3));
    server_.Answer(request, i % 2 ? "91 00" : "00");
  }
}

TEST_F(RelayRegistrationTest, CountsARequestThatFailsOnce) {
  client_.emplace(TestClient::Options{.times = {.relay_round = kRound, .obtain_pause = kNever}});
  client_->LogIn(3);
  uint32_t requests = 0;
  WaitUntil([&] {
    const IpRequestStats stats = TakeStats();
    EXPECT_EQ(stats.ipRequestSuccess, 0u);
    return (requests += stats.ipRequest) == 3;
  });
}

TEST_F(RelayRegistrationTest, SendsAnUnansweredRequestAgainAsACommand) {
  LogIn({});
  server_.Receive();
  Offer({&first_, &second_, &third_});
  EXPECT_EQ(third_.Receive().hex, kRegister);
}

TEST_F(RelayRegistrationTest, StopsAtOnceDuringEitherWaitForCandidates) {
  for (const int requests : {1, 2}) {
    SCOPED_TRACE(requests);
    LogIn({});
    for (int i = 0; i < requests; ++i) server_.Receive();
    first_.Send(client_->on_loopback(), kRegister);
    first_.Receive();
    const base::TimeTicks before = base::TimeTicks::Now();
    (*client_)->Stop();
    EXPECT_LT(base::TimeTicks::Now() - before, Milliseconds(2000));
    EXPECT_EQ(first_.Receive().hex, "31 01 66 E9 03 00 00");
    while (!server_.IsQuiet()) server_.Receive();
  }
}

}  // namespace
}  // namespace nettrans_testing
