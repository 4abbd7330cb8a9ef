// Messages that no command waits for, and sends that wait for none.
#include <gmock/gmock.h>
#include <netinet/in.h>

#include <mutex>

#include "nettrans/ack/command_service_table.h"
#include "platform/base/files.h"
#include "tests/nettrans/network_host.h"

namespace nettrans_testing {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using zenmo::NetworkError;
using namespace zenmo_network::detail;

// The second byte is zero, so strlen would give 1. The length of 6 is therefore passed along
// everywhere.
constexpr char kText[] = "\x0A\0data";
constexpr int32_t kLength = 6;

// Who was called, in order.
class Calls {
 public:
  void Add(const std::string& call) {
    std::lock_guard hold(mutex_);
    calls_.push_back(call);
    arrived_.notify_all();
  }
  // Hands over the calls and forgets them, so the next count starts at zero. After ten seconds it
  // returns what there is, even if that is too little, and the caller's check then shows what was
  // missing.
  std::vector<std::string> Wait(size_t count) {
    std::unique_lock hold(mutex_);
    arrived_.wait_for(hold, std::chrono::seconds(10), [&] { return calls_.size() >= count; });
    return std::exchange(calls_, {});
  }

 private:
  std::mutex mutex_;
  std::condition_variable arrived_;
  std::vector<std::string> calls_;
};

void OnMessage(void* context, const zenmo_network::RecvPackage& message) {
  static_cast<Calls*>(context)->Add("received " + std::to_string(message.length()));
}

// Throws on every call, after it has noted the call. The second observer of a message is thus
// called only if the library catches what the first one threw.
void OnReply(void* context, int32_t command, uint64_t serial, NetworkError, const uint8_t*,
             int32_t) {
  static_cast<Calls*>(context)->Add(std::to_string(command) + " under " + std::to_string(serial));
  throw std::runtime_error("nobody else may suffer");
}

TEST(Message, GoesToThoseWhoAskedForItsFirstWord) {
  Calls calls;
  CommandServer server;
  NetworkHost host("observers", {});
  host.Start();
  const zenmo::SocketAddress client = {zenmo::StringToSockAddr("127.0.0.1"),
                                       static_cast<uint16_t>(host.network->GetLocalPort())};
  // Three calls are expected below, not six. The observer for -1 hears of command 10 too, which is
  // why "10 under 5" comes twice.
  for (int i = 0; i < 2; ++i) {  // the second time changes nothing
    host.network->AddReceiver(10, OnMessage, &calls);
    host.network->AddReplyObserver(10, OnReply, &calls);
    host.network->AddReplyObserver(-1, OnReply, &calls);
  }
  // The first word is 10, low byte first, and counts towards the length: three bytes in all.
  server.Send(kWithCrc32, client, 5, {10, 0, 1});
  EXPECT_THAT(calls.Wait(3), ElementsAre("received 3", "10 under 5", "10 under 5"));
  host.network->RemoveReceiver(10, OnMessage, &calls);
  host.network->RemoveReplyObserver(10, OnReply, &calls);
  // Only the observer for -1 is left, and it also hears of messages with serial 0.
  server.Send(kWithCrc32, client, 0, {10, 0, 1});
  EXPECT_THAT(calls.Wait(1), ElementsAre("10 under 0"));
}

TEST(Message, OneThatCameThroughARelayRedirectsNoCommand35) {
  Calls calls;
  CommandServer server, stranger;
  NetworkHost host("relayed", OneService(ServiceOfCommand(35), {{server.item()}}));
  host.Start();
  host.network->AddReceiver(35, OnMessage, &calls);
  FragmentHeader header;
  // The header says that the message was relayed for the stranger. One fragment carries all of it:
  // the two bytes of command 35.
  header.flags = kRelayed;
  header.peer = stranger.address();
  header.total_length = 2;
  header.count = 1;
  const Bytes datagram = BuildFragment(header, Bytes{35, 0});
  const base::ScopedFD socket(::socket(AF_INET, SOCK_DGRAM, 0));
  const sockaddr_in to = {
      AF_INET, htons(host.network->GetLocalPort()), {htonl(INADDR_LOOPBACK)}, {}};
  // When the second one is told, the first has had its whole effect.
  for (int i = 0; i < 2; ++i) {
    sendto(socket.get(), datagram.data(), datagram.size(), 0,
           reinterpret_cast<const sockaddr*>(&to), sizeof(to));
  }
  ASSERT_EQ(calls.Wait(2).size(), 2u);

  uint32_t ip = 0;
  int32_t port = 0;
  // The lists still decide. Had the relayed message redirected the client, this would name another
  // port than the server's.
  host.network->PostToFirstServer(0, 35, kText, kLength, &ip, &port);
  EXPECT_EQ(port, server.port());
}

TEST(Message, LeavesOnceForAServerOrAnAddress) {
  CommandServer first;
  CommandServer second;
  NetworkHost host("once", OneService(8, {{first.item()}, {second.item()}}));
  INetwork& network = *host.network;
  // Set to 1 to show what the calls write. Before the start the port stays untouched, while a
  // command without a server sets it to 0.
  uint32_t ip = 1;
  int32_t port = 1;
  EXPECT_EQ(network.PostToFirstServer(0, 3, kText, kLength, &ip, &port), NetworkError::kNotRunning);
  EXPECT_EQ(port, 1);
  host.Start();
  const uint32_t loopback = zenmo::StringToSockAddr("127.0.0.1");

  EXPECT_EQ(network.PostToFirstServer(0, 3, kText, kLength, &ip, &port), NetworkError::kOk);
  EXPECT_EQ(ip, loopback);
  EXPECT_EQ(port, first.port());
  EXPECT_EQ(network.PostToFirstServer(0, 1, kText, kLength, &ip, &port), NetworkError::kNoServer);
  EXPECT_EQ(port, 0);

  int32_t used = -1;
  EXPECT_TRUE(network.PostToServer(0, 3, kText, kLength, 1, 0, &used));
  EXPECT_EQ(used, 0);
  EXPECT_TRUE(network.PostToServer(0, 3, kText, kLength, 2, 2, &used));
  EXPECT_EQ(used, 1);
  // Nothing is sent this way, yet the way itself is still reported in used.
  EXPECT_FALSE(network.PostToServer(0, 3, kText, kLength, 1, 4, &used)) << "by HTTP";
  EXPECT_EQ(used, 4);
  EXPECT_TRUE(network.PostToServerAuto(0, 3, kText, kLength, 0));
  EXPECT_FALSE(network.PostToServerAuto(0, 3, kText, kLength, 3)) << "by HTTP";
  // All that was sent so far went to the first server: one message by PostToFirstServer, two by
  // PostToServer and one by PostToServerAuto.
  first.WaitForRequests(4);
  // Attempt 2 is the first one here to go to the second server.
  EXPECT_TRUE(network.PostToServerAuto(0, 3, kText, kLength, 2));
  second.WaitForRequests(1);

  // The address counts, not what the lists say.
  EXPECT_EQ(network.SendCommandToAddress(loopback, second.port(), 3, kText, kLength, 71, -1, 0),
            NetworkError::kOk);
  // The second server already has the message from PostToServerAuto, so this one is at index 1. It
  // keeps the serial it was given.
  EXPECT_EQ(second.WaitForRequests(2)[1].message.serial, 71u);
  EXPECT_EQ(network.SendCommandToAddress(loopback, second.port(), 0, kText, kLength, 72, -1, 0),
            NetworkError::kOk);
  // With command 0 the message is sent as well, but the given serial 72 is not used.
  EXPECT_NE(second.WaitForRequests(3)[2].message.serial, 72u);
  // Of the four attempts at two servers: 3 is the last one, 7 as well.
  EXPECT_EQ(network.SendCommandWithSerial(0, 3, kText, kLength, 73, -1, 7), NetworkError::kOk);
  // Attempt 7 counts as 7 modulo 4, which is 3, and so goes to the second server.
  EXPECT_EQ(second.WaitForRequests(4)[3].message.serial, 73u);
  // Nothing has reached the first server since its fourth message.
  EXPECT_EQ(first.WaitForRequests(4).size(), 4u);
}

}  // namespace
}  // namespace nettrans_testing
