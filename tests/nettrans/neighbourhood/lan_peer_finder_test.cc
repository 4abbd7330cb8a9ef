// The finder with a loopback address for a broadcast list; the test plays the others.
#include "nettrans/neighbourhood/lan_peer_finder.h"

#include <gmock/gmock.h>
#include <net/if.h>

#include "tests/nettrans/neighbourhood/test_client.h"
#include "tests/support/stay_off_the_network.h"

namespace nettrans_testing {
namespace {

using namespace zenmo_network::detail;
using testing::ElementsAre;
using testing::IsEmpty;

const std::string kOwnMac = "02-00-00-00-00-ab";

// Of client version 1010 and port 7000.
std::string Packet(uint16_t kind, uint32_t user_id, std::string mac_text) {
  mac_text.resize(17);
  return ToHex(&kind, 2) + " F2 03 00 00 " + ToHex(&user_id, 4) + " 58 1B 00 " +
         ToHex(mac_text.data(), 17) + " 00";
}

LanPeer Peer(uint32_t user_id, int port = 7000) { return {user_id, Address("127.0.0.2", port), 3}; }

class LanPeerFinderTest : public testing::Test {
 protected:
  void SetUp() override {
    serials_.set_user_id(1001);
    own_.LearnAddresses(AdapterList({{"eth0", 2, IFF_UP, {2, 0, 0, 0, 0, 0xAB}}}));
    own_.SetLocalPort(7000);
    // The first port is taken, so it listens on the second: any.
    ASSERT_TRUE(finder_.Start({lan_.address().port, 0}, {lan_.address().ip}));
    const Endpoint::Datagram hello = lan_.ReceiveRaw();
    ASSERT_EQ(hello.hex, Packet(0, 1001, kOwnMac));
    finder_address_ = hello.sender;
  }

  // Returns when the finder has dealt with it.
  void Tell(const std::string& hex) {
    lan_.SendRaw(finder_address_, hex);
    marker_.SendRaw(finder_address_, Packet(0, 9, "marker"));
    marker_.ReceiveRaw();
    marker_.SendRaw(finder_address_, Packet(2, 9, "marker"));
    WaitUntil([&] { return !finder_.IsLanPeer(marker_.address().ip); });
  }

  Endpoint lan_{"127.0.0.2"};
  Endpoint marker_{"127.0.0.3"};
  std::atomic<int32_t> version_{1010};
  SerialSource serials_;
  OwnIdentity own_{"", &version_, &serials_};
  LanPeerFinder finder_{own_};
  zenmo::SocketAddress finder_address_;
};

TEST_F(LanPeerFinderTest, AnswersAHelloAndSaysGoodbye) {
  Tell(Packet(0, 1002, "b"));
  EXPECT_EQ(lan_.ReceiveRaw().hex, Packet(1, 1001, kOwnMac));
  EXPECT_TRUE(finder_.IsLanPeer(lan_.address().ip));
  finder_.Stop();
  EXPECT_EQ(lan_.ReceiveRaw().hex, Packet(2, 1001, kOwnMac));
  EXPECT_THAT(finder_.GetPeers(), ElementsAre(Peer(1002)));

  EXPECT_FALSE(finder_.Start({lan_.address().port}, {lan_.address().ip}));
  EXPECT_TRUE(lan_.IsQuiet());
}

TEST_F(LanPeerFinderTest, KnowsPeersByTheirMacText) {
  const std::string filling = " " + ToHex(std::string(2047 - 31, 'x').data(), 2047 - 31);
  const struct {
    const char* what;
    std::string packet;
    std::vector<LanPeer> peers;
  } steps[] = {
      {"a reply", Packet(1, 1, "b"), {Peer(1)}},
      {"kind 3 replaces", Packet(3, 2, "b"), {Peer(2)}},
      {"another one's goodbye", Packet(2, 2, "c"), {Peer(2)}},
      {"goodbye", Packet(2, 0, "b"), {}},
      {"kind 4, as long as can be", Packet(4, 3, "b") + filling, {Peer(3)}},
      {"too long", Packet(2, 3, "b") + filling + " 00", {Peer(3)}},
      {"an unknown kind", Packet(256, 3, "b"), {}},
      {"another user of this machine", Packet(1, 4, kOwnMac), {Peer(4)}},
      {"its own hello", Packet(0, 1001, kOwnMac), {}},
      {"this user elsewhere", Packet(1, 1001, ""), {Peer(1001)}},
      {"a short one is filled with zeros", "01 00 F2 03 00 00 05", {Peer(5, 0)}},
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(step.what);
    Tell(step.packet);
    EXPECT_EQ(finder_.GetPeers(), step.peers);
  }
  EXPECT_TRUE(lan_.IsQuiet());
}

TEST_F(LanPeerFinderTest, Keeps1024PeersAndListsThemInRandomOrder) {
  const auto hello = [&](uint32_t id) {
    lan_.SendRaw(finder_address_, Packet(0, id, std::to_string(id)));
    lan_.ReceiveRaw();
  };
  for (uint32_t id = 1; id <= 1024; ++id) hello(id);
  hello(1);
  hello(1025);
  const std::vector<LanPeer> peers = finder_.GetPeers();
  EXPECT_EQ(peers.size(), 1024u);
  EXPECT_THAT(peers, testing::IsSupersetOf({Peer(1), Peer(3), Peer(1025)}));
  EXPECT_THAT(peers, testing::Not(testing::Contains(Peer(2))));
  EXPECT_NE(finder_.GetPeers(), peers);
}

// No core starts here, so nothing is sent.
TEST(LanPorts, AreASettingThatIsEmptyInTests) {
  EXPECT_THAT(LanPeerFinder::ConfiguredPorts(), IsEmpty());
  setenv("ZENMO_LAN_PORTS", "8001, 9001,,x,0,65536", 1);
  EXPECT_THAT(LanPeerFinder::ConfiguredPorts(), ElementsAre(8001, 9001));
  test::StayOffTheNetwork();
}

}  // namespace
}  // namespace nettrans_testing
