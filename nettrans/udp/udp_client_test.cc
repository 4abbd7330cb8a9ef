#include "nettrans/udp/udp_client.h"

#include <gmock/gmock.h>
#include <poll.h>

#include <future>
#include <numeric>

#include "common/little_endian.h"
#include "common/scramble.h"
#include "nettrans/testing/command_server.h"
#include "nettrans/testing/socks5_proxy.h"

namespace zenmo_network::detail {
namespace {

using nettrans_testing::Bytes;
using nettrans_testing::CommandServer;
using testing::ElementsAre;

constexpr uint64_t kSerial = 0x0000000700000009;

Bytes Numbers(size_t count) {
  Bytes bytes(count);
  std::iota(bytes.begin(), bytes.end(), 0);
  return bytes;
}

Bytes LegacyFrame(uint8_t kind, Bytes rest) {
  Bytes frame = {kind, 0, 0, 0, 0};
  zenmo::WriteLittleEndian(&frame[1], zenmo::Crc32(rest));
  frame.insert(frame.end(), rest.begin(), rest.end());
  return frame;
}

// A socket that talks to a client in raw datagrams.
class Peer {
 public:
  zenmo::SocketAddress address() const {
    return {zenmo::StringToSockAddr("127.0.0.1"), socket_->port()};
  }
  void Send(zenmo::SocketAddress to, const Bytes& datagram) { socket_->SendTo(to, datagram); }
  // Nothing when none comes for a while.
  Bytes Receive() {
    pollfd waiting{socket_->descriptor(), POLLIN, 0};
    if (poll(&waiting, 1, 10'000) <= 0) return {};
    uint8_t buffer[2048];
    zenmo::SocketAddress from;
    std::span<const uint8_t> data;
    socket_->ReceiveFrom(buffer, &from, &data);
    return {data.begin(), data.end()};
  }

 private:
  const std::shared_ptr<UdpSocket> socket_ = UdpSocket::Open(0);
};

TEST(UdpClient, TakesEveryKindOfDatagramAndDropsWhatIsDamaged) {
  Bytes plain = {103, 0, 0, 0, 0, 9, 0, 0, 0, 7, 0, 0, 0, 1, 2};
  Bytes damaged = BuildCrc32Frame(kSerial, Bytes{1, 2});
  damaged.back() ^= 1;
  const Bytes crc16 = BuildCrc16Frame(kSerial, {});
  const struct {
    const char* what;
    Bytes datagram;
    bool arrives;
    uint64_t serial;
    Bytes payload;
  } cases[] = {
      {"legacy", LegacyFrame(50, {1, 2, 3}), true, 0, {6, 0, 1, 2, 3}},
      {"legacy, its second number", LegacyFrame(53, {1, 2, 3}), true, 0, {6, 0, 1, 2, 3}},
      {"legacy, the later version", LegacyFrame(51, {}), true, 0, {90, 0}},
      {"peer packet", LegacyFrame(60, Numbers(13)), true, 0, {11, 12}},
      {"peer packet without a whole header", LegacyFrame(60, Numbers(10)), false, 0, {}},
      {"CRC-16 without a payload", crc16, true, kSerial, {}},
      {"CRC-16, cut", {crc16.begin(), crc16.end() - 1}, false, 0, {}},
      {"CRC-32", BuildCrc32Frame(kSerial, Bytes{1, 2}), true, kSerial, {1, 2}},
      {"CRC-32, damaged", damaged, false, 0, {}},
      {"plain", plain, true, kSerial, {1, 2}},
      {"a fragment without a whole header", {105, 0, 1}, false, 0, {}},
      {"an unknown kind", {99, 1, 2, 3}, false, 0, {}},
  };
  CommandServer client;
  Peer peer;
  size_t arrived = 0;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    peer.Send(client.address(), c.datagram);
    peer.Send(client.address(), plain);  // comes next, whatever happened to the first
    const auto requests = client.WaitForRequests(arrived + 1 + c.arrives);
    if (c.arrives) {
      EXPECT_EQ(requests[arrived].payload, c.payload);
      EXPECT_EQ(requests[arrived].message.serial, c.serial);
      EXPECT_EQ(requests[arrived].message.socket, peer.address());
    }
    arrived += 1 + c.arrives;
    EXPECT_EQ(requests.back().payload, Bytes({1, 2}));
  }
}

TEST(UdpClient, SendsWhatEachTypeCanCarry) {
  CommandServer server;
  UdpClient client(nullptr);
  EXPECT_FALSE(client.Send(kWithCrc32, server.address(), 1, Numbers(1)));
  ASSERT_TRUE(client.Start(0));
  const struct {
    uint8_t type;
    size_t size;
    bool sent;
  } cases[] = {
      {kWithCrc16, 1500, true},    {kWithCrc16, 1501, false},
      {kWithCrc32, 1500, true},    {kWithCrc32, 1501, false},
      {kInFragments, 1400, true},  {kInFragments, 1401, true},
      {kInFragments, 44800, true}, {kInFragments, 44801, false},
      {kNotByUdp, 10, false},      {5, 10, false},
  };
  size_t arrived = 0;
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << int{c.type} << ", " << c.size);
    EXPECT_EQ(client.Send(c.type, server.address(), kSerial, Numbers(c.size)), c.sent);
    if (!c.sent) continue;
    EXPECT_EQ(server.WaitForRequests(++arrived).back().payload, Numbers(c.size));
  }
  EXPECT_TRUE(client.Send(kInFragments, server.address(), kSerial, {}));
  EXPECT_FALSE(client.Send(kWithCrc32, {0, server.port()}, kSerial, Numbers(1)));
  EXPECT_EQ(server.WaitForRequests(arrived).size(), arrived);
}

TEST(UdpClient, RelaysFragmentsForOthers) {
  CommandServer relay;
  CommandServer destination;
  Peer sender;
  FragmentHeader header;
  header.flags = kPleaseRelay | kRelayed;
  header.peer = destination.address();
  header.serial = kSerial;
  header.total_length = 3;
  header.count = 1;
  sender.Send(relay.address(), BuildFragment(header, Numbers(3)));
  const RecvPackage message = destination.WaitForRequests(1)[0].message;
  EXPECT_EQ(message.socket, sender.address());
  EXPECT_EQ(message.proxy, relay.address());
  EXPECT_TRUE(message.userProxy);
}

Bytes EchoAnswer(Bytes request) {
  std::fill(request.begin() + 17, request.end(), 0);
  return request;
}

TEST(UdpClient, AnswersAnEchoRequestOnce) {
  CommandServer client;
  Peer peer;
  const Bytes request(21, kEchoRequest);
  Bytes other = request;
  other[1] = 0;
  peer.Send(client.address(), Bytes(20, kEchoRequest));
  peer.Send(client.address(), request);
  peer.Send(client.address(), request);
  peer.Send(client.address(), other);
  EXPECT_EQ(peer.Receive(), EchoAnswer(request));
  EXPECT_EQ(peer.Receive(), EchoAnswer(other));
}

TEST(EchoGuard, ForgetsAfterAWhile) {
  const zenmo::SocketAddress sender{1, 1};
  EchoGuard guard(base::TimeDelta::FromHours(1));
  EXPECT_TRUE(guard.MayAnswer(sender, {1}));
  EXPECT_TRUE(guard.MayAnswer(sender, {2}));
  EXPECT_TRUE(guard.MayAnswer({1, 2}, {1}));
  EXPECT_FALSE(guard.MayAnswer(sender, {1})) << "though another one came between";
  for (uint16_t port = 3; port < 1200; ++port) ASSERT_TRUE(guard.MayAnswer({1, port}, {1}));
  EXPECT_FALSE(guard.MayAnswer({1, 1199}, {1}));
  EchoGuard forgetful(base::TimeDelta::FromMilliseconds(-1));
  EXPECT_TRUE(forgetful.MayAnswer(sender, {1}));
  EXPECT_TRUE(forgetful.MayAnswer(sender, {1}));
}

TEST(UdpClient, WaitsForTheReplyToOneRequest) {
  CommandServer server([](const CommandServer::Request& request) { return request.payload; });
  std::atomic<int> heard{0};
  UdpClient client([&](RecvPackage) { ++heard; });
  ASSERT_TRUE(client.Start(0));
  Bytes reply(3);
  int32_t length = 3;
  EXPECT_EQ(client.SendAndWait(server.address(), 5, Numbers(3), reply.data(), &length), 16);
  EXPECT_EQ(length, 3);
  EXPECT_EQ(reply, Numbers(3));
  EXPECT_EQ(client.SendAndWait(server.address(), 6, Numbers(4), reply.data(), &length), 17);
  EXPECT_EQ(length, 0);
  EXPECT_EQ(client.SendAndWait(server.address(), 7, Numbers(1501), reply.data(), &length), -1);

  // It answers from 127.0.0.1.
  const zenmo::SocketAddress elsewhere = {zenmo::StringToSockAddr("127.0.0.2"), server.port()};
  length = 3;
  auto result = std::async(std::launch::async, [&] {
    return client.SendAndWait(elsewhere, 8, Numbers(3), reply.data(), &length);
  });
  while (heard == 0) std::this_thread::yield();
  client.Stop();
  EXPECT_EQ(result.get(), -2);
  EXPECT_EQ(length, 0);
}

// Or anybody could speak for any server.
TEST(UdpClient, HearsNobodyButItsRelay) {
  CommandServer server([](const CommandServer::Request& request) { return request.payload; });
  nettrans_testing::Socks5Proxy proxy({});
  std::atomic<int> heard{0};
  std::atomic<bool> stopping{false};
  UdpClient client([&](RecvPackage) { ++heard; });
  ASSERT_TRUE(client.Start(0));
  ASSERT_TRUE(client.AssociateSocks5({kSocks5Proxy, proxy.address()}, stopping));

  Bytes forged = {0, 0, 0, 1, 10, 0, 0, 1, 0, 80};
  const Bytes frame = BuildCrc32Frame(kSerial, Numbers(3));
  forged.insert(forged.end(), frame.begin(), frame.end());
  Peer().Send({server.address().ip, client.local_port()}, forged);
  Bytes reply(3);
  int32_t length = 3;
  EXPECT_EQ(client.SendAndWait(server.address(), 5, Numbers(3), reply.data(), &length), 16);
  EXPECT_EQ(reply, Numbers(3));
  EXPECT_EQ(heard, 0);
}

std::optional<RecvPackage> AddFragment(FragmentAssembler* assembler, uint64_t serial, int number,
                                       int count, uint16_t total, const Bytes& payload) {
  FragmentHeader header;
  header.serial = serial;
  header.number = static_cast<uint8_t>(number);
  header.count = static_cast<uint8_t>(count);
  header.total_length = total;
  RecvPackage fragment;
  fragment.buffer = payload;
  return assembler->Add(header, std::move(fragment));
}

TEST(FragmentAssembler, PutsAMessageTogetherInAnyOrder) {
  FragmentAssembler assembler;
  EXPECT_FALSE(AddFragment(&assembler, 1, 2, 3, 5, {5}));
  EXPECT_FALSE(AddFragment(&assembler, 1, 0, 3, 5, {9, 9, 9}));
  EXPECT_FALSE(AddFragment(&assembler, 1, 0, 3, 5, {1, 2}));  // again, and it counts
  EXPECT_FALSE(AddFragment(&assembler, 1, 3, 3, 5, {9}));
  EXPECT_EQ(assembler.Missing(1, 0), 2u);
  EXPECT_THAT(AddFragment(&assembler, 1, 1, 3, 5, {3, 4})->buffer, ElementsAre(1, 2, 3, 4, 5));
  EXPECT_EQ(assembler.Missing(1, 0), 0u);

  EXPECT_FALSE(AddFragment(&assembler, 2, 0, 2, 99, {1}));
  EXPECT_FALSE(AddFragment(&assembler, 2, 1, 2, 99, {2})) << "of another length than announced";
  EXPECT_FALSE(AddFragment(&assembler, 3, 0, 33, 99, {1}));
  EXPECT_EQ(assembler.Missing(3, 0), 0u);
}

TEST(FragmentAssembler, LetsNobodyAddToAnothersMessage) {
  FragmentAssembler assembler;
  FragmentHeader header{.serial = 1, .total_length = 2, .count = 2};
  const auto add = [&](uint8_t number, uint32_t sender, uint32_t relay) {
    header.number = number;
    RecvPackage fragment{.socket = {sender, 1}, .proxy = {relay, 1}};
    fragment.buffer = {number};
    return assembler.Add(header, std::move(fragment)).has_value();
  };
  EXPECT_FALSE(add(0, 7, 0));
  EXPECT_FALSE(add(1, 8, 0));
  EXPECT_FALSE(add(1, 7, 8)) << "said to come from there";
  EXPECT_TRUE(add(1, 7, 0));
}

TEST(FragmentAssembler, ForgetsWhatStaysIncomplete) {
  FragmentAssembler impatient(base::TimeDelta::FromMilliseconds(-1));
  AddFragment(&impatient, 1, 0, 2, 2, {1});
  AddFragment(&impatient, 2, 0, 2, 2, {1});
  EXPECT_EQ(impatient.Missing(1, 0), 0u);
  EXPECT_FALSE(AddFragment(&impatient, 2, 1, 2, 2, {2})) << "of a new message of that serial";

  FragmentAssembler assembler;
  const uint64_t most = FragmentAssembler::kMostMessages;
  for (uint64_t serial = 1; serial <= most + 1; ++serial) {
    AddFragment(&assembler, serial, 0, 2, 2, {1});
  }
  EXPECT_EQ(assembler.Missing(1, 0), 0u);
  EXPECT_EQ(assembler.Missing(2, 0), 2u);
  EXPECT_EQ(assembler.Missing(most + 1, 0), 2u);
}

}  // namespace
}  // namespace zenmo_network::detail
