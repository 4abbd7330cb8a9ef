// Numbered commands from a program's call to the bytes on the wire, and back.
#include <gmock/gmock.h>
#include <poll.h>

#include <future>

#include "platform/base/numbers.h"
#include "tests/nettrans/network_host.h"

namespace nettrans_testing {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::Ge;
using testing::Lt;
using zenmo::NetworkError;
using namespace zenmo_network::detail;

// The hosts below list their server under service 8, and a command numbered 3 finds it there.
constexpr int32_t kCommand = 3;
constexpr int32_t kItsService = 8;
const Bytes kPayload = {0x1A, 0x00, 0x01, 0x02, 0x03};

std::string Hex(const Bytes& bytes) { return base::HexEncode(bytes.data(), bytes.size()); }

// Sees the datagrams as they are.
class PlainServer {
 public:
  zenmo_network::ServerItemInfo item() const { return {"127.0.0.1", "", port(), 0, 0}; }
  uint16_t port() const { return socket_->port(); }

  // Gives up after ten seconds, so a datagram that never comes fails the test instead of hanging
  // it. The sender's address is kept in client_ for Answer().
  Bytes Receive() {
    pollfd waiting{socket_->descriptor(), POLLIN, 0};
    if (poll(&waiting, 1, 10'000) <= 0) throw std::runtime_error("no datagram came");
    uint8_t buffer[2048];
    std::span<const uint8_t> data;
    socket_->ReceiveFrom(buffer, &client_, &data);
    return {data.begin(), data.end()};
  }
  // Goes to the sender of the last datagram, so a Receive() has to come first.
  void Answer(const Bytes& datagram) { socket_->SendTo(client_, datagram); }

 private:
  // Port 0 lets the system pick a free port, which item() then passes on to the host.
  const std::shared_ptr<UdpSocket> socket_ = UdpSocket::Open(0);
  zenmo::SocketAddress client_;
};

struct Outcome {
  uint64_t serial;
  NetworkError result;
  Bytes reply;
};

// The completion of one command, and the wait for it.
class Completed {
 public:
  // The callback shares ownership of the promise, so a completion that arrives after this object
  // has gone still has somewhere to write. The reply is copied during the call, and a second
  // completion would make set_value() throw.
  zenmo_network::CommandCompletion callback() {
    return [promise = promise_](uint64_t serial, NetworkError result, const uint8_t* data,
                                int32_t length) {
      promise->set_value({serial, result, Bytes(data, data + length)});
    };
  }
  // Can be called once per object, since a promise gives out its future a single time. The twenty
  // seconds leave room for a command that uses up its attempts on a silent server.
  Outcome Wait() {
    auto future = promise_->get_future();
    if (future.wait_for(std::chrono::seconds(20)) != std::future_status::ready) {
      throw std::runtime_error("the command didn't end");
    }
    return future.get();
  }

 private:
  const std::shared_ptr<std::promise<Outcome>> promise_ = std::make_shared<std::promise<Outcome>>();
};

TEST(Command, TravelsInTheBytesThatServersExpect) {
  PlainServer server;
  NetworkHost host("bytes", OneService(kItsService, {{server.item()}}));
  EXPECT_EQ(host.network->GetServerCount(kCommand), 1);
  host.Start();
  const uint64_t serial = host.network->NewSerialID();
  // The first serial of a started network: 2 in the upper 32 bits and 0x3E9, which is 1001, in the
  // lower.
  EXPECT_EQ(serial, 0x2000003E9u);

  Completed completed;
  EXPECT_EQ(host.network->SendCommand(0, kCommand, serial, kPayload.data(), kPayload.size(), 6000,
                                      completed.callback()),
            NetworkError::kOk);
  // The datagram is spelled out instead of being built with the library's own framing functions,
  // so a change to the format shows even if both ends change alike.
  EXPECT_EQ(Hex(server.Receive()), "65866042006F848889888B8C8D948F919391");
  // The answer carries the command's serial, which ties it to the completion that is waiting.
  server.Answer(BuildCrc32Frame(serial, Bytes{0x1A, 0x00, 0x77}));
  const Outcome outcome = completed.Wait();
  EXPECT_EQ(outcome.serial, serial);
  EXPECT_EQ(outcome.result, NetworkError::kOk);
  EXPECT_THAT(outcome.reply, ElementsAre(0x1A, 0x00, 0x77));
}

TEST(Command, PostsUnderASerialOfItsOwn) {
  PlainServer server;
  // No service is listed here, as Post() is given the address and port by its caller.
  NetworkHost host("post", {});
  host.Start();
  EXPECT_TRUE(host.network->Post(0x70000002, zenmo::StringToSockAddr("127.0.0.1"), server.port(), 0,
                                 kPayload.data(), kPayload.size(), 0, nullptr, false));
  // No serial is passed to Post(), so these fixed bytes also depend on which one a freshly started
  // network picks for itself.
  EXPECT_EQ(Hex(server.Receive()), "64EFA0E9020203060506070908100B0D0F0D");
}

TEST(Command, TriesASilentServerTwiceAndTimesOut) {
  CommandServer server;
  NetworkHost host("silent", OneService(kItsService, {{server.item()}}));
  host.Start();
  // Taken before the command is sent, so both lower bounds below are measured from a moment no
  // later than the first attempt.
  const base::TimeTicks begun = base::TimeTicks::Now();
  Completed completed;
  host.network->SendCommand(0, kCommand, 7, kPayload.data(), kPayload.size(), -1,
                            completed.callback());
  const Outcome outcome = completed.Wait();
  const base::TimeDelta taken = base::TimeTicks::Now() - begun;
  EXPECT_EQ(outcome.result, NetworkError::kTimedOut);
  // The default timeout of 300000 is still in force, so it is the attempts running out that ends
  // the command: two of them, about three seconds each. The second request therefore arrives after
  // three seconds at the earliest.
  EXPECT_THAT(taken.InSecondsF(), AllOf(Ge(6), Lt(20)));

  const std::vector<CommandServer::Request> requests = server.WaitForRequests(2);
  ASSERT_EQ(requests.size(), 2u);
  EXPECT_GE((requests[1].arrived - begun).InSecondsF(), 3);
}

TEST(Command, EndsAtTheDefaultTimeoutUnlessItHasItsOwn) {
  CommandServer server;
  NetworkHost host("default_timeout", OneService(kItsService, {{server.item()}}));
  INetwork& network = *host.network;
  EXPECT_EQ(network.GetDefaultTimeout(), 300000);
  EXPECT_EQ(network.SetDefaultTimeout(50), 50);
  host.Start();
  Completed own, by_default;
  // A timeout of 0 is the command's own and isn't cut short by the default of 50, while -1 below
  // asks for the default.
  network.SendCommand(0, kCommand, 7, kPayload.data(), kPayload.size(), 0, own.callback());
  network.SendCommand(0, kCommand, 8, kPayload.data(), kPayload.size(), -1, by_default.callback());
  EXPECT_EQ(by_default.Wait().result, NetworkError::kTimedOut);
  // Command 8 has timed out by now. That 7 can still end as cancelled shows that it was pending
  // all the while.
  network.CancelCommand(7);
  EXPECT_EQ(own.Wait().result, NetworkError::kCancelled);

  // A value of -1 brings back the built-in default. The call returns the value now in force, not
  // the 50 it replaces.
  EXPECT_EQ(network.SetDefaultTimeout(-1), 300000);
  EXPECT_EQ(network.GetDefaultTimeout(), 300000);
}

TEST(Command, LeavesAReplyThatWasTooLongToBeTaken) {
  const Bytes whole(5000, 7);
  CommandServer server([&](const CommandServer::Request&) { return whole; });
  NetworkHost host("too_long", OneService(kItsService, {{server.item()}}));
  host.Start();
  Bytes reply(whole.size());
  // The buffer has room for all 5000 bytes, but the call goes by this length and must refuse the
  // reply. It then sets length to the size needed, which serves as the capacity for
  // TakeCommandReply().
  int32_t length = 4096;
  EXPECT_EQ(host.network->SendCommandAndWait(0, kCommand, kPayload.data(), kPayload.size(),
                                             reply.data(), &length, -1),
            NetworkError::kReplyTooLong);
  ASSERT_EQ(length, 5000);
  // SendCommandAndWait() doesn't tell its caller the serial, so it is read from the request that
  // the server saw.
  const uint64_t serial = server.WaitForRequests(1)[0].message.serial;
  EXPECT_TRUE(host.network->TakeCommandReply(serial, reply.data(), &length));
  EXPECT_EQ(reply, whole);
}

TEST(Command, EndsWhenItIsCancelled) {
  CommandServer server;
  NetworkHost host("cancel", OneService(kItsService, {{server.item()}}));
  host.Start();
  Completed completed;
  host.network->SendCommand(0, kCommand, 7, kPayload.data(), kPayload.size(), -1,
                            completed.callback());
  // Makes sure the command is already on its way, so that the cancel meets one in flight and not
  // one still to be sent.
  server.WaitForRequests(1);
  host.network->CancelCommand(7);
  EXPECT_EQ(completed.Wait().result, NetworkError::kCancelled);
}

TEST(Command, StopWakesACallerThatWaits) {
  CommandServer server;
  NetworkHost host("stop", OneService(kItsService, {{server.item()}}));
  host.Start();
  int32_t length = 100;
  auto result = std::async(std::launch::async, [&] {
    char reply[100];
    return host.network->SendCommandAndWait(0, kCommand, kPayload.data(), kPayload.size(), reply,
                                            &length, -1);
  });
  // Once the request has arrived, the other thread is inside its call, which is the state that
  // Stop() has to end.
  server.WaitForRequests(1);
  const base::TimeTicks begun = base::TimeTicks::Now();
  host.network->Stop();
  EXPECT_EQ(result.get(), NetworkError::kNotRunning);
  // Five seconds is less than the six or more that a silent server's attempts take, so a caller
  // that merely timed out would fail here.
  EXPECT_LT((base::TimeTicks::Now() - begun).InSecondsF(), 5) << "before its attempts run out";
  // Read after get(), which orders it behind the other thread's write. The 100 passed in has been
  // replaced, as there is no reply.
  EXPECT_EQ(length, 0);
}

TEST(Command, IsRefusedOnceAStopWasAskedFor) {
  NetworkHost host("request_stop", {});
  host.network->Start();
  host.network->RequestStop();
  WaitUntil([&] { return host.network->IsStarted(); });  // it had begun, and goes on
  // IsStarted() is true at this point, so the request to stop is enough to refuse commands. The
  // refusal is the return value, and no callback is needed.
  EXPECT_EQ(
      host.network->SendCommand(0, kCommand, 7, kPayload.data(), kPayload.size(), -1, nullptr),
      NetworkError::kNotRunning);
}

TEST(Command, FindsItsServersAfterASecondStart) {
  CommandServer server([](const CommandServer::Request& request) { return request.payload; });
  NetworkHost host("restart", OneService(kItsService, {{server.item()}}));
  // The second round shows that Stop() doesn't lose the configured service.
  for (int i = 0; i < 2; ++i) {
    host.Start();
    Bytes reply(100);
    int32_t length = 100;
    EXPECT_EQ(host.network->SendCommandAndWait(0, kCommand, kPayload.data(), kPayload.size(),
                                               reply.data(), &length, 6000),
              NetworkError::kOk);
    // length has gone from 100 to the 5 bytes of the echo. Resizing keeps buffer and length in
    // step for the call after Stop(), which reuses both.
    reply.resize(length);
    EXPECT_EQ(reply, kPayload);
    host.network->Stop();
    EXPECT_EQ(host.network->SendCommandAndWait(0, kCommand, kPayload.data(), kPayload.size(),
                                               reply.data(), &length, 6000),
              NetworkError::kNotRunning);
  }
}

}  // namespace
}  // namespace nettrans_testing
