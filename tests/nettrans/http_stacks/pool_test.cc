// What only the curl pool does: body modes, the proxy, and threads that come and go.

#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "tests/nettrans/http_stacks/stack_host.h"
#include "tests/support/threads.h"
#include "tests/support/waiting.h"

namespace nettrans_testing {
namespace {

using namespace std::string_literals;
using test::HasThread;
using test::HttpAnswer;
using test::HttpRequest;
using test::ScriptedServer;
using testing::ElementsAre;
using testing::StartsWith;

// The suffix s keeps the zero bytes; a plain literal would end at the first one when made into a
// string.
const std::string kPayload = "\x1A\x00\x01\x02\x03"s;
const std::string kFrame = "\x01\x00\x05\x00\x00\x00\xCE\xDE\x70\xB9\xD4\xCF\xD1\xD3\xD1"s;

ScriptedServer::Then Echo(const HttpRequest& request, test::TcpConnection& client) {
  client.Send(HttpAnswer(200, request.body));
  return ScriptedServer::kClose;
}

// The echo server returns what it got, so one post checks both directions: the payload goes out as
// kFrame, and kFrame comes back as the payload.
TEST(CurlPool, FramesBothBodiesInMode2) {
  ScriptedServer echo(Echo);
  StackHost host(Stack::kPool);
  EXPECT_EQ(host.Post(echo.Url(), kPayload, {}, 2), (Answer{0, 200, kPayload}));
  EXPECT_EQ(echo.WaitForRequests(1)[0].body, kFrame);

  std::string wrong_crc = kFrame;
  wrong_crc.back() ^= 1;
  // Replaces the first byte by zero, keeps the other nine bytes of the head, and puts the plain
  // payload behind them: 10 + 5 = 15 bytes, as many as kFrame has.
  const std::string unscrambled = '\0' + kFrame.substr(1, 9) + kPayload;
  for (const std::string& body : {wrong_crc, unscrambled, kFrame + "x", kFrame.substr(0, 3)}) {
    ScriptedServer server(HttpAnswer(200, body));
    // A frame that can't be read is no failed request: result and status stay 0 and 200, and only
    // the body is empty.
    EXPECT_EQ(host.Get(server.Url(), {}, 2), (Answer{0, 200}));
  }
}

TEST(CurlPool, PostsWhatGzipReadsInMode3) {
  ScriptedServer echo(Echo);
  StackHost host(Stack::kPool);
  const std::string text = Counted(100'000);
  const std::string packed = host.Post(echo.Url(), text, {{"A", "b"}}, 3).body;
  // Ten bytes are the length of a gzip header without optional fields. The minimum keeps a shorter
  // answer from being read past its end.
  EXPECT_EQ(base::HexEncode(packed.data(), std::min<size_t>(packed.size(), 10)),
            "1F8B080000000000000B");
  EXPECT_THAT(echo.WaitForRequests(1)[0].head, testing::HasSubstr("\nContent-Encoding: gzip\r"));

  const base::FilePath file = WorkFolder("posted");
  base::ReplaceFile(WorkFolder("posted.gz"), packed);
  // The gzip program serves as an independent reader. With -f it replaces an unpacked file that an
  // earlier run left behind.
  ASSERT_EQ(std::system(("gzip -df " + file.AsUTF8() + ".gz").c_str()), 0);
  std::string unpacked;
  base::ReadFileToString(file, &unpacked);
  // Compared as a bool, so that a failure doesn't print 100,000 bytes.
  EXPECT_TRUE(unpacked == text);

  // These become requests 1 to 3, behind the post above. An empty body isn't marked as gzip, and a
  // get asks for packed answers only if it brings headers of its own.
  host.Post(echo.Url(), "", {}, 3);
  host.Get(echo.Url(), {}, 3);
  host.Get(echo.Url(), {{"A", "b"}}, 3);
  const std::vector<HttpRequest> requests = echo.WaitForRequests(4);
  EXPECT_EQ(requests[1].Header("Content-Encoding"), std::nullopt);
  EXPECT_EQ(requests[2].Header("Accept-Encoding"), std::nullopt);
  EXPECT_EQ(requests[3].Header("Accept-Encoding"), "gzip,deflate");
}

TEST(CurlPool, EndsAPostInAnUnknownModeAndRunsTheNext) {
  ScriptedServer echo(Echo);
  StackHost host(Stack::kPool);
  // The call itself accepts the unknown mode, or Post would throw; the error 2 arrives through the
  // completion.
  EXPECT_EQ(host.Post(echo.Url(), "x", {}, 4), (Answer{2, 0}));
  EXPECT_EQ(host.Post(echo.Url(), "x", {}, -1), (Answer{2, 0}));
  const std::string large = Counted(2'000'000);
  EXPECT_EQ(host.Post(echo.Url(), large, {}, 1), (Answer{0, 200, large}));
  // For a large body curl by itself adds "Expect: 100-continue" and waits for the server's
  // consent; the pool must not send that header.
  EXPECT_EQ(echo.WaitForRequests(1)[0].Header("Expect"), std::nullopt);
  // The two posts in unknown modes leave no attempt behind, so the only entry belongs to the large
  // one.
  EXPECT_THAT(host.Attempts(), ElementsAre("0"));
}

TEST(CurlPool, HasASecondThreadWhile64RequestsAreOpen) {
  HoldingServer server;
  StackHost host(Stack::kPool);
  // 63 open requests are still served by one thread; the 64th brings the second.
  for (int i = 0; i < 63; ++i) host->NonblockingCUrlGet(server.Url(), 0, {}, host.Completion());
  EXPECT_FALSE(HasThread("CurlTaskThread1"));
  host->NonblockingCUrlGet(server.Url(), 0, {}, host.Completion());
  EXPECT_TRUE(HasThread("CurlTaskThread1"));

  for (int i = 0; i < 64; ++i) server.TakeRequest().Send(HttpAnswer(200, ""));
  EXPECT_THAT(host.answers.WaitFor(64), testing::Each(Answer{0, 200}));
  // The extra thread ends some time after the last answer, so its end is waited for, while the
  // first thread stays.
  ASSERT_TRUE(test::Eventually([] { return !HasThread("CurlTaskThread1"); }));
  EXPECT_TRUE(HasThread("CurlTaskThread0"));
}

}  // namespace
}  // namespace nettrans_testing
