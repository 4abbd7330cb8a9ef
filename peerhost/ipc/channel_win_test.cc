#include "peerhost/include/channel_win.h"

#include <gmock/gmock.h>
#include <poll.h>
#include <unistd.h>

#include "common/little_endian.h"
#include "platform/base/numbers.h"

namespace IPC {
namespace {

using testing::ElementsAre;

Message JsonMessage(std::string_view text) {
  Message message(kTransportControl);
  message.WriteString(text);
  return message;
}

// What a channel told, in words.
class Events : public Listener {
 public:
  void OnMessageReceived(const Message& message) override {
    std::string text;
    base::PickleIterator(message).ReadString(&text);
    list.push_back(text.size() < 100 ? text : std::to_string(text.size()) + " bytes");
    if (on_message) on_message();
  }
  void OnChannelConnected(int32_t pid) override {
    list.push_back(pid == getpid() ? "connected" : "connected to " + std::to_string(pid));
  }
  void OnChannelError() override { list.push_back("error"); }

  std::vector<std::string> list;
  std::function<void()> on_message;
};

// Both ends live on the loop of the test's own thread.
struct ChannelTest : testing::Test {
  // False after 20 seconds.
  bool RunUntil(const std::function<bool()>& done) {
    const base::TimeTicks end = base::TimeTicks::Now() + base::TimeDelta::FromSeconds(20);
    while (!done()) {
      if (base::TimeTicks::Now() > end) return false;
      const base::TimeDelta soon = base::TimeDelta::FromMilliseconds(1);
      loop.PostDelayedTask(
          FROM_HERE, [this] { loop.Quit(); }, soon);
      loop.Run();
    }
    return true;
  }
  bool RunUntil(const Events& events, size_t count) {
    return RunUntil([&] { return events.list.size() >= count; });
  }

  base::MessageLoop loop{base::MessageLoop::TYPE_IO};
  Events served;
  Events received;
};

TEST_F(ChannelTest, SendsWhatWaitedForTheClientBehindItsHello) {
  ChannelWin server("waiting", ChannelWin::MODE_SERVER, &served);
  EXPECT_TRUE(server.Send(JsonMessage("1")));
  ASSERT_TRUE(server.Connect());
  EXPECT_TRUE(server.Send(JsonMessage("2")));
  EXPECT_EQ(server.GetPeerPID(), 0);

  ChannelWin client("waiting", ChannelWin::MODE_CLIENT, &received);
  ASSERT_TRUE(client.Connect());
  EXPECT_TRUE(client.Send(JsonMessage("hello")));
  EXPECT_TRUE(RunUntil(served, 2) && RunUntil(received, 3));
  EXPECT_THAT(received.list, ElementsAre("connected", "1", "2"));
  EXPECT_THAT(served.list, ElementsAre("connected", "hello"));
  EXPECT_EQ(server.GetPeerPID(), getpid());
}

TEST_F(ChannelTest, CannotServeANameTwiceNorReachNobody) {
  ChannelWin server("taken", ChannelWin::MODE_SERVER, &served);
  EXPECT_FALSE(ChannelWin("taken", ChannelWin::MODE_SERVER, &received).Connect());
  EXPECT_FALSE(ChannelWin("nobody", ChannelWin::MODE_CLIENT, &received).Connect());
  EXPECT_TRUE(server.Connect());
}

TEST_F(ChannelTest, KeepsTheOrderWhenThePipeIsFull) {
  ChannelWin server("full", ChannelWin::MODE_SERVER, &served);
  server.Connect();
  ChannelWin client("full", ChannelWin::MODE_CLIENT, &received);
  client.Connect();
  EXPECT_TRUE(client.Send(JsonMessage(std::string(3'000'000, 'x'))));
  EXPECT_TRUE(client.Send(JsonMessage("behind it")));
  EXPECT_TRUE(RunUntil(served, 3));
  EXPECT_THAT(served.list, ElementsAre("connected", "3000000 bytes", "behind it"));
}

TEST_F(ChannelTest, TellsOnceThatTheOtherSideHasGone) {
  ChannelWin server("gone", ChannelWin::MODE_SERVER, &served);
  server.Connect();
  {
    ChannelWin client("gone", ChannelWin::MODE_CLIENT, &received);
    client.Connect();
    client.Send(JsonMessage("last words"));
    EXPECT_TRUE(RunUntil([&] { return server.GetPeerPID() != 0; }));
  }
  // Finds out by writing; what has arrived is read all the same.
  EXPECT_FALSE(server.Send(JsonMessage("too late")));
  EXPECT_FALSE(server.Send(JsonMessage("too late")));
  EXPECT_TRUE(RunUntil(served, 3));
  EXPECT_FALSE(server.Send(JsonMessage("closed")));
  RunUntil([turns = 0]() mutable { return ++turns == 5; });
  EXPECT_THAT(served.list, ElementsAre("connected", "last words", "error"));
  EXPECT_EQ(server.GetPeerPID(), getpid());
}

TEST_F(ChannelTest, HandsOverNothingMoreOnceItIsClosed) {
  ChannelWin server("closed", ChannelWin::MODE_SERVER, &served);
  server.Connect();
  served.on_message = [&] { server.Close(); };
  ChannelWin client("closed", ChannelWin::MODE_CLIENT, &received);
  client.Send(JsonMessage("1"));
  client.Send(JsonMessage("2"));
  client.Connect();
  EXPECT_TRUE(RunUntil(received, 2));
  EXPECT_THAT(received.list, ElementsAre("connected", "error"));
  EXPECT_THAT(served.list, ElementsAre("connected", "1"));
}

TEST_F(ChannelTest, ExchangesHellosByteForByte) {
  const struct {
    const char* what;
    const char* hello;
    std::vector<std::string> events;
  } cases[] = {
      {"no process id", "00000000FEFFFFFFFFFF000002000000", {"error"}},
      {"more than a process id",
       "08000000FEFFFFFFFFFF00000200000007000000FFFFFFFF",
       {"connected to 7"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    served.list.clear();
    ChannelWin server("raw", ChannelWin::MODE_SERVER, &served);
    server.Connect();
    const base::ScopedFD client = ConnectNamedPipe(L"chrome.raw");
    std::vector<uint8_t> hello;
    base::HexStringToBytes(c.hello, &hello);
    ASSERT_TRUE(base::WriteFully(client.get(), hello.data(), hello.size()));
    EXPECT_TRUE(RunUntil(served, 1));
    EXPECT_EQ(served.list, c.events);

    uint8_t answer[64];
    ASSERT_EQ(read(client.get(), answer, sizeof(answer)), 20);
    EXPECT_EQ(base::HexEncode(answer, 13), "04000000FEFFFFFFFFFF000002");
    EXPECT_EQ(zenmo::ReadLittleEndian<int32_t>(answer + 16), getpid());
  }
}

}  // namespace
}  // namespace IPC
