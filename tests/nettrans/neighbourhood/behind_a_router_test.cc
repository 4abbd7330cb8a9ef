// The built library in a small Internet of network namespaces:
//
//   A .2 --+-- 192.168.7 -- router -- 198.51.100 --+-- .1 the servers
//   B .3 --+             .1        .2              +-- .3 the relay R, and others
#include <gmock/gmock.h>

#include <future>
#include <random>

#include "tests/nettrans/neighbourhood/test_client.h"
#include "tests/support/stay_off_the_network.h"
#include "tests/support/virtual_network.h"

namespace nettrans_testing {
namespace {

using test::VirtualHost;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;
using zenmo_network::detail::LanPeer;

constexpr char kServers[] = "198.51.100.1";
constexpr char kRelay[] = "198.51.100.3";
const zenmo::SocketAddress kServer = Address(kServers, 5000);
const zenmo::SocketAddress kR = Address(kRelay, 7000);

// The first two bytes of kData read as a word, low byte first. Inboxes are chosen by this word.
constexpr int32_t kDataWord = 0x0B0A;
const std::string kData = "0A 0B 0C";

// Builds the two switches, the router, the servers and A anew for each test. The pointers refer to
// hosts that network_ owns, so they are valid only as long as it is.
class BehindARouter : public testing::Test {
 protected:
  void SetUp() override {
    // Must come before the network is made. Where namespaces can't be had, the pointers stay null
    // and the test body doesn't run.
    SKIP_WITHOUT_NAMESPACES();
    network_.emplace();
    // Only now: this thread, and all that it starts, has left the machine's network.
    setenv("ZENMO_LAN_PORTS", "8000,9000", 1);
    lan_ = &network_->AddSwitch();
    internet_ = &network_->AddSwitch();
    router_ = &network_->AddHost();
    network_->Plug(*router_, {"lan", "192.168.7.1/24"}, *lan_);
    network_->Plug(*router_, {"wan", "198.51.100.2/24"}, *internet_);
    router_->ForwardPackets();
    servers_ = &Outside(kServers);
    // The MAC address is fixed because the tests look for it, in GetMacAddress and in the
    // broadcast greeting.
    a_ = &InLan("192.168.7.2", "02:00:00:00:00:02");
  }
  void TearDown() override { test::StayOffTheNetwork(); }

  // What nobody asked for is dropped before it can take up a port.
  void Translate(const std::string& outgoing = "masquerade", const std::string& incoming = "") {
    // The first argument is what happens to datagrams that leave by wan, the second an optional
    // rule for those that arrive. Answers to what A sent are translated back before the input hook
    // and forwarded, so the drop doesn't touch them. Plain masquerade keeps the source port where
    // it can, so A's 7000 is usually seen outside as 7000.
    router_->AddRules(
        "table ip router {\n"
        "  chain out { type nat hook postrouting priority 100; oifname wan " +
        outgoing +
        "; }\n"
        "  chain in { type nat hook prerouting priority -100; " +
        incoming +
        "\n }\n"
        "  chain own { type filter hook input priority 0; iifname wan drop; }\n"
        "}");
  }
  // The default route through the router is what lets a host of the LAN reach the servers at all.
  const VirtualHost& InLan(const std::string& ip, const std::string& mac) {
    const VirtualHost& host = network_->AddHost();
    network_->Plug(host, {"eth0", ip + "/24", mac}, *lan_);
    host.Run("ip route add default via 192.168.7.1");
    return host;
  }
  const VirtualHost& Outside(const std::string& ip) {
    const VirtualHost& host = network_->AddHost();
    network_->Plug(host, {"eth0", ip + "/24"}, *internet_);
    // The servers drop what isn't theirs. Without a gateway, random addresses would fill
    // the table of neighbours, which all namespaces share with the machine.
    if (ip != kServers) host.Run(std::string("ip route add default via ") + kServers);
    return host;
  }

  // A socket belongs to the namespace in which it was made, so the client has to start inside the
  // host. Afterwards the test can use it from its own namespace. The local port is 7000 for every
  // client.
  static TestClient Start(const VirtualHost& host, uint32_t user_id,
                          NeighbourhoodTimes times = {}) {
    return host.Inside([&] { return TestClient({user_id, kServer, times, 7000}); });
  }
  static Endpoint Open(const VirtualHost& host, const char* ip, int port = 0) {
    return host.Inside([&] { return Endpoint(ip, port); });
  }

  // Tells it where the server saw it.
  static void LogIn(TestClient& client, const Endpoint& server) {
    // The two bytes are the 1 and the literal's closing zero, so the server receives "01 00".
    client->PostToServerAuto(0, 1, "\1", 2, 0);
    // The sender is what the router made of the client's address, and this is what the client is
    // told as its public one.
    const zenmo::SocketAddress seen = server.ReceiveNext("01 00").sender;
    client->SetUserInfo({client->GetUserID(), client->GetNatType(), seen.ip, seen.port});
  }

  // The result of a NAT check, and how long it took.
  std::pair<int, base::TimeDelta> CheckNat() {
    const Endpoint server = Open(*servers_, kServers, kServer.port);
    const Endpoint check_server = Open(*servers_, kServers, 5001);
    // A never sends to this port. A datagram from here gets in only if the router lets in more
    // than answers from the same address and port.
    const Endpoint third_port = Open(*servers_, kServers, 5002);
    TestClient a = Start(*a_, 1001);
    LogIn(a, server);

    const base::TimeTicks before = base::TimeTicks::Now();
    const auto observer = zenmo::Make<NatObserver>();
    a->StartNatCheck(kServer.ip, 5001, observer.get());
    // The first request arrives at 5001. The answer tells A the port it was seen at, which A can
    // compare with the one from the login at 5000.
    const Endpoint::Datagram step_1 = check_server.Receive();
    EXPECT_THAT(step_1.hex, StartsWith("30 01 01 00 10 00"));
    check_server.Answer(
        step_1, "31 01 01 00 00 00 00 00 " + ToHex(&step_1.sender.port, 2) + " 00 00 00 00 00");
    WaitUntil([&] {
      // Every later request to 5001 is answered from 5002, until there is a result.
      if (!check_server.IsQuiet()) third_port.Answer(check_server.Receive(), "31 01 02 00");
      return observer->has_result();
    });
    return {observer->WaitForResult(), base::TimeTicks::Now() - before};
  }

  std::optional<test::VirtualNetwork> network_;
  const VirtualHost* lan_ = nullptr;
  const VirtualHost* internet_ = nullptr;
  const VirtualHost* router_ = nullptr;
  const VirtualHost* servers_ = nullptr;
  const VirtualHost* a_ = nullptr;
};

TEST_F(BehindARouter, ClientsKnowTheirAddressesAfterEveryStart) {
  TestClient a = Start(*a_, 1001);
  EXPECT_EQ(zenmo::SockAddrToString(a->GetLocalIP()), "192.168.7.2");
  EXPECT_EQ(zenmo::SockAddrToString(a->GetPeerIP()), "192.168.7.2");
  // Type 3 is what the client assumes by itself behind a private address. GetUserNatType is
  // separate: 0 until SetUserInfo gives it another value.
  EXPECT_EQ(a->GetNatType(), 3);
  uint8_t mac[6];
  EXPECT_TRUE(a->GetMacAddress(mac));
  EXPECT_THAT(mac, ElementsAre(2, 0, 0, 0, 0, 2));
  EXPECT_EQ(a->GetUserNatType(), 0);

  a->SetUserInfo({1003, 4, kR.ip, 7001});
  EXPECT_EQ(a->GetUserID(), 1003u);
  EXPECT_EQ(a->GetUserNatType(), 4);
  EXPECT_EQ(a->GetPeerIP(), kR.ip);
  EXPECT_EQ(a->GetPeerPort(), 7001);

  // The restart takes place in another host, so the client finds a new address. With a public one
  // the type is 0, whatever SetUserInfo said before.
  Outside(kRelay).Inside([&] { a.Restart(); });
  EXPECT_EQ(a->GetLocalIP(), kR.ip);
  EXPECT_EQ(a->GetNatType(), 0);
  const TestClient r = Start(Outside("198.51.100.4"), 2002);
  EXPECT_EQ(zenmo::SockAddrToString(r->GetLocalIP()), "198.51.100.4");
  EXPECT_EQ(zenmo::SockAddrToString(r->GetPeerIP()), "198.51.100.4");
  EXPECT_EQ(r->GetNatType(), 0);
}

TEST_F(BehindARouter, ClientsOfALanFindEachOther) {
  // Bound to the broadcast address, these two hear what is sent to the whole LAN. They must be
  // open before A starts, since the greeting goes out at the start.
  const Endpoint at_8000 = Open(*router_, "192.168.7.255", 8000);
  const Endpoint at_9000 = Open(*router_, "192.168.7.255", 9000);
  TestClient a = Start(*a_, 1001);
  // E9 03 00 00 is user 1001 and 58 1B is port 7000, both low byte first. The MAC address follows
  // as text, 17 characters and a closing zero.
  const std::string hello =
      "00 00 F2 03 00 00 E9 03 00 00 58 1B 00 " + ToHex("02-00-00-00-00-02", 18);
  EXPECT_EQ(at_8000.ReceiveRaw().hex, hello);
  EXPECT_EQ(at_9000.ReceiveRaw().hex, hello);

  const TestClient b = Start(InLan("192.168.7.3", "02:00:00:00:00:03"), 1002);
  const LanPeer is_a{1001, Address("192.168.7.2", 7000)};
  const LanPeer is_b{1002, Address("192.168.7.3", 7000)};
  // The second run shows that a client that was stopped and started again is found like a new one.
  for (int run = 0; run < 2; ++run) {
    WaitUntil([&] {
      return a.inside().IsLanPeer(is_b.address.ip) && b.inside().IsLanPeer(is_a.address.ip);
    });
    EXPECT_THAT(a.inside().GetPeers(), ElementsAre(is_b));
    EXPECT_THAT(b.inside().GetPeers(), ElementsAre(is_a));
    // A stopped client forgets its peers at once. B needs a moment to hear of it, so that is
    // waited for.
    a->Stop();
    EXPECT_THAT(a.inside().GetPeers(), IsEmpty());
    WaitUntil([&] { return b.inside().GetPeers().empty(); });
    a_->Inside([&] { a.Restart(); });
  }
}

TEST_F(BehindARouter, NothingIsBroadcastWithoutLanPorts) {
  // Takes back the LAN ports that SetUp has set.
  test::StayOffTheNetwork();
  a_->AddRules(
      "table ip count { chain out { type filter hook output priority 0; oifname eth0 counter; }; "
      "}");
  // The client lives for this one statement, so the counter covers its start and its end.
  a_->Inside([] { TestClient({.user_id = 1001}); });
  EXPECT_THAT(a_->Run("nft list ruleset"), testing::HasSubstr("packets 0 "));
}

TEST_F(BehindARouter, CheckFindsANatThatFiltersByPort) {
  Translate();
  const auto [type, time] = CheckNat();
  EXPECT_EQ(type, 6);
  // The answer from 5002 doesn't pass the router, so the result comes only after the full eight
  // seconds of waiting.
  EXPECT_GE(time, Milliseconds(8000));
}

TEST_F(BehindARouter, CheckFindsAForwardedPort) {
  // The rule sends whatever arrives at port 7000 to A, including the answer from 5002, so the
  // check can end early.
  Translate("masquerade", "iifname wan udp dport 7000 dnat to 192.168.7.2");
  const auto [type, time] = CheckNat();
  EXPECT_EQ(type, 5);
  EXPECT_LT(time, Milliseconds(8000));
}

TEST_F(BehindARouter, CheckFindsASymmetricNat) {
  // Each new flow gets a random port. The servers at 5000 and 5001 therefore see A at different
  // ports, and no waiting is needed to tell.
  Translate("masquerade fully-random");
  const auto [type, time] = CheckNat();
  EXPECT_EQ(type, 7);
  EXPECT_LT(time, Milliseconds(8000));
}

TEST_F(BehindARouter, ServersTellTheNatTypeWithinEightSeconds) {
  Translate();
  const Endpoint server = Open(*servers_, kServers, kServer.port);
  TestClient a = Start(*a_, 1001);
  LogIn(a, server);
  // DetectNatType blocks until the answer is there, so it runs on another thread while this one
  // plays the server.
  auto type = std::async(std::launch::async, [&] { return a->DetectNatType(); });
  const Endpoint::Datagram request = server.ReceiveNext("29 00");
  // The last byte is type 3, the client's own assumption.
  EXPECT_EQ(request.hex, "29 00 E9 03 00 00 03");
  server.Answer(request, "31 00 44 33 22 11 01 00 00 FF");
  EXPECT_EQ(type.get(), 1);
  // The client sends back the four bytes 44 33 22 11 in the order in which they came, followed by
  // its port 7000.
  EXPECT_EQ(server.ReceiveNext("0F 00").hex, "0F 00 E9 03 00 00 44 33 22 11 58 1B");

  const base::TimeTicks before = base::TimeTicks::Now();
  // This time nobody answers. After eight seconds the client falls back on its own assumption.
  EXPECT_EQ(a->DetectNatType(), 3);
  EXPECT_GE(base::TimeTicks::Now() - before, Milliseconds(8000));
}

// A is registered with R, the last of three relays.
class BehindARelay : public BehindARouter {
 protected:
  // Starts the relays before the client, so that they can answer as soon as the client asks. Then
  // it plays the server through one login and checks each message up to the registration.
  void Register(NeighbourhoodTimes times = {}) {
    Translate();
    server_.reset(new Endpoint(Open(*servers_, kServers, kServer.port)));
    std::string candidates = "00 00";
    uint32_t user_id = 2004;
    for (const char* ip : {"198.51.100.5", "198.51.100.4", kRelay}) {
      // The relays get the users 2004, 2003 and 2002, so R is 2002 and stands last among the
      // candidates.
      relays_.emplace_back(new TestClient(Start(Outside(ip), user_id--, times)));
      LogIn(*relays_.back(), *server_);
      candidates += " " + ToHex(Address(ip, 7000));
    }
    outsider_.reset(new TestClient(Start(Outside("198.51.100.6"), 3003)));
    client_.reset(new TestClient(Start(*a_, 1001, times)));

    // Listens before the login, so that no message from a relay is missed. 305 is 0x0131, the "31
    // 01" at the start of these messages.
    Inbox& from_relays = client_->Listen(305);
    LogIn(*client_, *server_);
    const Endpoint::Datagram request = server_->Receive();
    EXPECT_THAT(request.hex, testing::MatchesRegex("89 00 F2 03 E9 03 00 00( ..){3}"));
    server_->Answer(request, candidates);
    // D2 07 00 00 is user 2002: the relay that took the client is R.
    EXPECT_EQ(from_relays.WaitFor(1)[0].hex, "31 01 65 D2 07 00 00");
    EXPECT_EQ(server_->ReceiveNext("42 00").hex, "42 00 E9 03 00 00 03 00 00 00 C6 33 64 03 58 1B");
  }
  void TearDown() override {
    // The outsider goes first, then the client, then the relays, and only after them what the base
    // class tears down.
    client_ = outsider_ = nullptr;
    relays_.clear();
    BehindARouter::TearDown();
  }

  // The inboxes keep everything, so reached_ counts over all calls of a test. The data must have
  // come exactly that many times: a message delivered twice, or by another way, fails here.
  void ExpectReachedThrough(zenmo::SocketAddress relay) {
    Inbox& data = client_->Listen(kDataWord);
    Inbox& receipts = outsider_->Listen(281);
    ++reached_;
    EXPECT_TRUE((*outsider_)->SendThroughRelay(relay.ip, relay.port, 1001, "\x0A\x0B\x0C", 3));
    EXPECT_EQ(receipts.WaitFor(reached_).back().hex, "19 01 F2 03 00 00 01 " + kData);
    const std::vector<Endpoint::Datagram> messages = data.WaitFor(reached_);
    EXPECT_EQ(messages.size(), reached_);
    EXPECT_EQ(messages.back().hex, kData);
    // The client sees the relay as the sender, not the outsider.
    EXPECT_EQ(messages.back().sender, relay);
  }
  TestClient& r() { return *relays_.back(); }

  std::unique_ptr<Endpoint> server_;
  std::vector<std::unique_ptr<TestClient>> relays_;
  std::shared_ptr<TestClient> outsider_;
  std::shared_ptr<TestClient> client_;
  size_t reached_ = 0;
};

TEST_F(BehindARelay, AnOutsiderReachesTheClientAlsoAfterTheRelayStops) {
  Register();
  // Listens before the outsider's direct datagram. If that one got through, it would be in this
  // inbox and spoil the count below.
  client_->Listen(kDataWord);
  // Its own datagrams don't get through.
  (*outsider_)->Post(1, (*client_)->GetPeerIP(), 7000, 0, "\x0A\x0B", 2, 0, nullptr, true);
  ExpectReachedThrough(kR);

  const base::TimeTicks before = base::TimeTicks::Now();
  r()->Stop();
  // The client turns to the next relay by itself: 64 04 ends the address 198.51.100.4.
  EXPECT_EQ(server_->Receive().hex, "42 00 E9 03 00 00 03 00 00 00 C6 33 64 04 58 1B");
  EXPECT_LT(base::TimeTicks::Now() - before, Milliseconds(10'000));  // before any keep-alive
  ExpectReachedThrough(Address("198.51.100.4", 7000));
}

TEST_F(BehindARelay, KeepAlivesOutlastTheMemoryOfRelayAndRouter) {
  // The router now forgets a silent flow after five seconds. It is set before the client starts,
  // so it holds for A's flows from the beginning.
  router_->Run(
      "echo 5 | tee /proc/sys/net/netfilter/nf_conntrack_udp_timeout "
      "/proc/sys/net/netfilter/nf_conntrack_udp_timeout_stream");
  Register({.relay_round = Milliseconds(20),
            .keep_alive = Milliseconds(200),
            .peer_silence = Milliseconds(5000)});
  // Thirty messages, one every 200 ms, take about six seconds. That is longer than the router's
  // five and the relay's peer_silence of 5000 ms.
  client_->Listen(305).WaitFor(30);
  ExpectReachedThrough(kR);
}

TEST_F(BehindARelay, TheRelaySendsNothingToItself) {
  // Without keep-alives, nothing but the test's own messages adds to the count below.
  Register({.relay_round = Milliseconds(20), .keep_alive = kNever, .peer_silence = kNever});
  r()->SetUserInfo({2002, 0, kServer.ip, 1});  // its adapter's address is no longer its public one
  Inbox& seen = r().Listen(305);
  // R's own address, a multicast address, the broadcast address of its network and the general
  // one. Forwarding to any of them could bring the message back to R.
  for (const char* ip : {kRelay, "224.0.0.1", "198.51.100.255", "255.255.255.255"}) {
    server_->Send(kR, "31 01 CA " + ToHex(Address(ip, 7000)) + " 07 00 00 00 " + kData);
  }
  seen.WaitFor(4);
  ExpectReachedThrough(kR);
  ExpectReachedThrough(kR);
  // Four from the server and one for each of the two from the outsider. A message that R had sent
  // to itself would make it more.
  EXPECT_EQ(seen.WaitFor(6).size(), 6u);
}

TEST_F(BehindARelay, TheRelayAndItsFinderSurviveRandomDatagrams) {
  Register({.relay_round = Milliseconds(20), .keep_alive = kNever, .peer_silence = kNever});
  // Two sockets, so that answers to the random datagrams don't mix with those that the loop waits
  // for.
  const Endpoint noise = Open(*servers_, kServers);
  const Endpoint asking = Open(*servers_, kServers);
  const zenmo::SocketAddress finder = Address(kRelay, 8000);
  // A fixed seed, so that a failure can be repeated.
  std::mt19937 random(34);
  const auto random_bytes = [&] {
    // Mostly 1 to 24 bytes; about one in fifty may have up to 1400. About a third of the bytes are
    // zero.
    std::vector<uint8_t> bytes(1 + random() % (random() % 50 ? 24 : 1400));
    for (uint8_t& byte : bytes) byte = random() % 3 ? random() : 0;
    return ToHex(bytes.data(), bytes.size());
  };
  // Put after the command word, a kind leads the random bytes into the code for that kind. The
  // empty one leaves even the kind to chance.
  const char* const kinds[] = {"", "01", "02", "64", "65", "66", "68", "69", "6E", "CA"};

  // 10'000 datagrams to the relay and as many to the finder, in batches of 20 each.
  for (int batch = 0; batch < 500; ++batch) {
    for (int i = 0; i < 20; ++i) {
      noise.Send(kR, std::string("31 01 ") + kinds[random() % 10] + random_bytes());
      noise.SendRaw(finder, random_bytes());
    }
    // Both answer, so no buffer overflows and every datagram is seen.
    asking.Send(kR, "31 01 6E FF FF FF FF 07 00 00 00 00 00");
    asking.Receive();
    // A proper greeting from user 7 with port 7000. The finder adds the sender's address, which
    // gives the peer expected at the end.
    asking.SendRaw(finder, "00 00 F2 03 00 00 07 00 00 00 58 1B 00 61");
    asking.ReceiveRaw();
  }
  ExpectReachedThrough(kR);
  EXPECT_THAT(r().inside().GetPeers(), testing::Contains(LanPeer{7, Address(kServers, 7000)}));
}

}  // namespace
}  // namespace nettrans_testing
