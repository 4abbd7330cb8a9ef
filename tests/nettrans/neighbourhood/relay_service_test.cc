// The core as a relay on loopback; the test plays its users.
#include <gmock/gmock.h>

#include "nettrans/own_http/codec/body_frame.h"
#include "nettrans/udp/datagram_frames.h"
#include "tests/nettrans/neighbourhood/test_client.h"
#include "tests/support/servers/tcp_connection.h"

namespace nettrans_testing {
namespace {

using namespace zenmo_network::detail;
using testing::SizeIs;

// The relay is user 2002 (D2 07), its peer 1001 (E9 03), and the sender 7.
const std::string kRegister = "31 01 64 E9 03 00 00";
const std::string kAccepted = "31 01 65 D2 07 00 00";
const std::string kKeepAlive = "31 01 68 E9 03 00 00";
const std::string kKeepAliveAnswer = "31 01 69 D2 07 00 00";
const std::string kToPeer = "31 01 6E E9 03 00 00 07 00 00 00 03 00 0A 0B 0C";
const std::string kFound = "19 01 F2 03 00 00 01 0A 0B 0C";
const std::string kNotFound = "19 01 F2 03 00 00 00 0A 0B 0C";

std::string ToAddress(zenmo::SocketAddress target) {
  return "31 01 CA " + ToHex(target) + " E9 03 00 00 0A 0B 0C";
}

class RelayServiceTest : public testing::Test {
 protected:
  explicit RelayServiceTest(NeighbourhoodTimes times = {.peer_silence = kNever})
      : relay_({.user_id = 2002, .times = times}) {
    relay_.LogIn(0, Address("127.0.0.9", 9));
  }

  std::string Ask(const Endpoint& from, const std::string& hex) {
    from.Send(relay_.on_loopback(), hex);
    return from.Receive().hex;
  }

  Endpoint peer_;
  Endpoint sender_;
  TestClient relay_;
};

TEST_F(RelayServiceTest, ForwardsToARegisteredUserAndTellsTheSender) {
  EXPECT_EQ(Ask(sender_, kToPeer), kNotFound);
  EXPECT_EQ(Ask(peer_, kRegister), kAccepted);
  EXPECT_EQ(Ask(sender_, kToPeer + " FF"), kFound);
  const Endpoint::Datagram forwarded = peer_.Receive();
  EXPECT_EQ(forwarded.hex, kToPeer + " FF");
  EXPECT_EQ(forwarded.frame, kCrc16Frame);

  // A keep-alive is answered at the registered address; a registration moves the user.
  const Endpoint moved;
  moved.Send(relay_.on_loopback(), kKeepAlive);
  EXPECT_EQ(peer_.Receive().hex, kKeepAliveAnswer);
  EXPECT_EQ(Ask(moved, kRegister), kAccepted);
  EXPECT_EQ(Ask(sender_, kToPeer), kFound);
  EXPECT_EQ(moved.Receive().hex, kToPeer);

  zenmo_network::IpRequestStats stats;
  relay_->TakeIpRequestStats(&stats);
  EXPECT_EQ(stats.proxyUser, 1u);
  EXPECT_EQ(stats.helpPostData, 2u);
  relay_->Stop();
  EXPECT_EQ(moved.Receive().hex, "31 01 66 D2 07 00 00");
  EXPECT_TRUE(peer_.IsQuiet());
}

TEST_F(RelayServiceTest, TakesTenPeers) {
  const auto register_user = [](uint32_t id) { return "31 01 64 " + ToHex(&id, 4); };
  for (uint32_t id = 1; id <= 10; ++id) EXPECT_EQ(Ask(peer_, register_user(id)), kAccepted);
  sender_.Send(relay_.on_loopback(), kRegister);
  sender_.Send(relay_.on_loopback(), kKeepAlive);
  EXPECT_EQ(Ask(sender_, kToPeer), kNotFound);
  EXPECT_EQ(Ask(peer_, register_user(10)), kAccepted);
}

TEST_F(RelayServiceTest, BehindNatStillRegistersAndForwardsToAddressesButNotToUsers) {
  relay_->SetNatType(2);
  EXPECT_EQ(Ask(peer_, kRegister), kAccepted);
  EXPECT_EQ(Ask(peer_, kKeepAlive), kKeepAliveAnswer);
  sender_.Send(relay_.on_loopback(), kToPeer);
  sender_.Send(relay_.on_loopback(), ToAddress(peer_.address()));
  EXPECT_EQ(peer_.Receive().hex, ToAddress(peer_.address()));
  EXPECT_TRUE(sender_.IsQuiet());
}

TEST_F(RelayServiceTest, DeliversWhatIsForItselfWithoutItsLock) {
  Inbox& inbox = relay_.Listen(0x0B0A);
  const auto calls_back = [](void* relay, const zenmo_network::RecvPackage& message) {
    TestClient& client = *static_cast<TestClient*>(relay);
    client.LogIn(0);
    client->SendThroughRelay(message.socket.ip, message.socket.port, 7, "\1", 1);
  };
  relay_->AddReceiver(0x0B0A, calls_back, &relay_);
  const std::string answer = "31 01 6E 07 00 00 00 D2 07 00 00 01 00 01";

  EXPECT_EQ(Ask(sender_, "31 01 6E D2 07 00 00 07 00 00 00 03 00 0A 0B 0C FF"), answer);
  EXPECT_EQ(sender_.Receive().hex, kNotFound);
  EXPECT_EQ(Ask(sender_, "31 01 CA " + ToHex(peer_.address()) + " D2 07 00 00 0A 0B 0C"), answer);
  for (const Endpoint::Datagram& message : inbox.WaitFor(2)) {
    EXPECT_EQ(message.hex, "0A 0B 0C");
    EXPECT_EQ(message.frame, 101);
    EXPECT_EQ(message.sender, sender_.address());
  }
  EXPECT_TRUE(peer_.IsQuiet());
}

TEST_F(RelayServiceTest, DropsWhatIsShorterThanItsLayout) {
  ASSERT_EQ(Ask(peer_, "31 01 64 00 00 00 00"), kAccepted);  // whom zero filling would find
  for (const std::string& hex : {
           std::string("31 01"),
           std::string("31 01 64 E9 03 00"),
           std::string("31 01 68 00 00 00"),
           std::string("31 01 6E 00 00 00 00 07 00 00 00 00"),
           std::string("31 01 6E 00 00 00 00 07 00 00 00 04 00 0A 0B 0C"),
           std::string("31 01 6E D2 07 00 00 07 00 00 00 FF FF 0A 0B 0C"),
           "31 01 CA " + ToHex(peer_.address()) + " E9 03 00",
       }) {
    SCOPED_TRACE(hex);
    sender_.Send(relay_.on_loopback(), hex);
    EXPECT_EQ(Ask(sender_, kToPeer), kNotFound);
    EXPECT_TRUE(peer_.IsQuiet());
  }
}

TEST_F(RelayServiceTest, IgnoresWhatDidNotComeDirectly) {
  const std::string text = FromHex(kRegister);
  const std::vector<uint8_t> bytes(text.begin(), text.end());
  Inbox& seen = relay_.Listen(305);
  const std::vector<uint8_t> body = BuildScrambledFrame(bytes);
  auto by_http = test::TcpConnection::Connect(relay_.on_loopback().port);
  by_http->Send("POST / HTTP/1.1\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" +
                std::string(body.begin(), body.end()));
  seen.WaitFor(1);

  const std::vector<uint8_t> fragment = BuildFragment(
      {.flags = kRelayed, .peer = peer_.address(), .total_length = 7, .count = 1}, bytes);
  sender_.SendRaw(relay_.on_loopback(), ToHex(fragment.data(), fragment.size()));
  sender_.Send(relay_.on_loopback(), "31 01 CA 00 00 00 00 00 00 D2 07 00 00 " + kRegister);
  EXPECT_EQ(Ask(sender_, kToPeer), kNotFound);
  EXPECT_TRUE(peer_.IsQuiet());
}

TEST_F(RelayServiceTest, SendsNothingToItself) {
  Inbox& seen = relay_.Listen(305);
  const int port = relay_->GetLocalPort();
  relay_.LogIn(0, peer_.address());  // its public address
  for (const auto target : {Address("127.0.0.1", port), Address("127.3.2.1", port),
                            Address("0.0.0.0", port), peer_.address()}) {
    sender_.Send(relay_.on_loopback(), ToAddress(target));
  }
  ASSERT_EQ(Ask(peer_, kRegister), kAccepted);
  EXPECT_EQ(Ask(sender_, kToPeer), kFound);
  relay_.WaitForEarlierMessages();
  EXPECT_THAT(seen.WaitFor(0), SizeIs(6));
  EXPECT_TRUE(peer_.IsQuiet());
}

TEST_F(RelayServiceTest, SendsUpTo1380Bytes) {
  const zenmo::SocketAddress to = peer_.address();
  const std::vector<uint8_t> data(1381, 0xAB);
  const auto inside = relay_.inside().relay_client();
  EXPECT_FALSE(relay_->SendThroughRelay(to.ip, to.port, 1001, data.data(), 1381));
  EXPECT_FALSE(inside->PostThroughProxy(to, Address("1.2.3.4", 7000), 1001, data));

  const std::span most(data.data(), 1380);
  EXPECT_TRUE(relay_->SendThroughRelay(to.ip, to.port, 1001, data.data(), 1380));
  EXPECT_EQ(peer_.Receive().hex,
            "31 01 6E E9 03 00 00 D2 07 00 00 64 05 " + ToHex(most.data(), most.size()));
  EXPECT_TRUE(inside->PostThroughProxy(to, Address("1.2.3.4", 7000), 1001, most));
  EXPECT_EQ(peer_.Receive().hex,
            "31 01 CA 01 02 03 04 58 1B E9 03 00 00 " + ToHex(most.data(), most.size()));
}

TEST_F(RelayServiceTest, ForgetsItsPeersWithARestart) {
  ASSERT_EQ(Ask(peer_, kRegister), kAccepted);
  relay_->Stop();
  EXPECT_FALSE(relay_->SendThroughRelay(peer_.address().ip, peer_.address().port, 1, "x", 1));
  zenmo_network::IpRequestStats stats{.proxyUser = 77};
  relay_->TakeIpRequestStats(&stats);
  EXPECT_EQ(stats.proxyUser, 77u);

  relay_.Restart();
  relay_.LogIn(0);
  EXPECT_EQ(Ask(sender_, kToPeer), kNotFound);
}

class ForgetfulRelayTest : public RelayServiceTest {
 protected:
  static constexpr base::TimeDelta kSilence = Milliseconds(300);
  ForgetfulRelayTest()
      : RelayServiceTest({.relay_round = Milliseconds(10), .peer_silence = kSilence}) {}
};

TEST_F(ForgetfulRelayTest, ForgetsASilentPeer) {
  const base::TimeTicks before = base::TimeTicks::Now();
  ASSERT_EQ(Ask(peer_, kRegister), kAccepted);
  WaitUntil([&] { return Ask(sender_, kToPeer) == kNotFound; });
  EXPECT_GE(base::TimeTicks::Now() - before, kSilence);
}

}  // namespace
}  // namespace nettrans_testing
