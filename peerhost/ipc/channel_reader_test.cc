#include "peerhost/include/channel_reader.h"

#include <gmock/gmock.h>

#include <numeric>

namespace IPC {
namespace {

using testing::ElementsAre;

std::string JsonMessage(const std::string& text) {
  Message message(kTransportControl);
  message.WriteString(text);
  return std::string(message.data());
}

// The texts of the messages, "?" for one that has none.
class Texts : public Listener {
 public:
  void OnMessageReceived(const Message& message) override {
    std::string text;
    if (!base::PickleIterator(message).ReadString(&text)) message.set_dispatch_error();
    if (!message.dispatch_error()) list.push_back(text);
  }
  void OnBadMessageReceived(const Message&) override { list.push_back("?"); }

  std::vector<std::string> list;
};

struct ReaderTest : testing::Test {
  Texts texts;
  int internal = 0;
  ChannelReader reader{&texts, [this](const Message&) { ++internal; }};
};

TEST_F(ReaderTest, CutsTheStreamWhereMessagesEnd) {
  const std::string one = JsonMessage("one");
  const std::string two = JsonMessage("two, a longer one");
  std::string unreadable = JsonMessage("text");
  unreadable[16] = 5;
  const std::string stream = one + two + unreadable + one;
  const struct {
    const char* what;
    std::vector<size_t> reads;
  } cases[] = {
      {"all in one read", {stream.size()}},
      {"the first message in three reads", {3, 14, 7, stream.size() - 24}},
      {"a read ends with a message", {one.size(), two.size(), unreadable.size(), one.size()}},
      {"a read ends in the next header", {one.size() + 5, stream.size() - one.size() - 5}},
      {"byte by byte", std::vector<size_t>(stream.size(), 1)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ASSERT_EQ(std::accumulate(c.reads.begin(), c.reads.end(), size_t{0}), stream.size());
    size_t at = 0;
    for (size_t size : c.reads) {
      EXPECT_TRUE(reader.DispatchInputData(std::string_view(stream).substr(at, size)));
      at += size;
    }
    EXPECT_THAT(texts.list, ElementsAre("one", "two, a longer one", "?", "one"));
    texts.list.clear();
  }
}

TEST_F(ReaderTest, KeepsInternalMessagesFromTheListener) {
  std::string hello(Message(kHello).data());
  reader.DispatchInputData(hello);
  hello[8] = '\xFE';
  reader.DispatchInputData(hello);
  EXPECT_EQ(internal, 2);
  hello[8] = '\xFD';  // an ordinary type
  reader.DispatchInputData(hello);
  EXPECT_EQ(internal, 2);
  EXPECT_THAT(texts.list, ElementsAre("?"));
}

TEST_F(ReaderTest, FailsOnceItHolds128MegabytesOfOneMessage) {
  std::string header(Message(kTransportControl).data());
  header.replace(0, 4, "\xF0\xFF\xFF\xFF");  // with the header more than 32 bits can hold
  EXPECT_TRUE(reader.DispatchInputData(header));
  const std::string data(4096, 'x');
  size_t held = header.size();
  while (reader.DispatchInputData(data)) held += data.size();
  EXPECT_EQ(held, (128 << 20) - 4096 + 16);
  EXPECT_THAT(texts.list, ElementsAre());
}

}  // namespace
}  // namespace IPC
