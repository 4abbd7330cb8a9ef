/*
 * Runs FetchBlocking against scripted servers and an nginx, and checks both what the server
 * received and how the result describes the end. Settings and the proxy are passed through
 * environment variables, which the fixture clears after each test.
 */
#include "platform/net/blocking_http.h"

#include <gmock/gmock.h>

#include "tests/support/servers/nginx.h"
#include "tests/support/servers/scripted_server.h"

namespace net {
namespace {

using test::HttpAnswer;
using test::ScriptedServer;

class BlockingHttp : public testing::Test {
 protected:
  // The environment belongs to the process, so a value left behind would steer the tests that
  // follow.
  ~BlockingHttp() override {
    for (const char* name : {"ZENMO_INTERNET_TIMEOUT_MS", "ZENMO_CA_BUNDLE", "http_proxy"}) {
      unsetenv(name);
    }
  }

  // The reader accepts every piece, so kStopped can't come from here. Clearing body_ first allows
  // several fetches in one test.
  BlockingResult Fetch(const BlockingRequest& request) {
    body_.clear();
    return FetchBlocking(request, [this](const ResponseHead&, std::string_view piece) {
      body_ += piece;
      return true;
    });
  }

  std::string body_;
};

TEST_F(BlockingHttp, PostsTheBodyAndNoHeadersOfItsOwn) {
  ScriptedServer server(HttpAnswer(201, "done"));
  // Zero bytes show that the length is passed on rather than found by a terminator, and the size
  // is one at which libcurl would send Expect by itself.
  const std::string body(2'000'000, '\0');
  const BlockingResult result = Fetch({server.Url("/a b?c=中\r\n"), "Agent1", body});
  EXPECT_EQ(result.end, BlockingResult::kComplete);
  EXPECT_EQ(result.head.status, 201);
  EXPECT_EQ(result.head.content_length, 4);
  EXPECT_EQ(body_, "done");

  const test::HttpRequest request = server.WaitForRequests(1)[0];
  EXPECT_EQ(request.method, "POST");
  // The character is three bytes in UTF-8, each escaped alone, while "?" and "=" stay.
  EXPECT_EQ(request.target, "/a%20b?c=%E4%B8%AD%0D%0A");
  // Not EXPECT_EQ, which would print two million bytes on a failure.
  EXPECT_TRUE(request.body == body);
  EXPECT_EQ(request.Header("User-Agent"), "Agent1");
  EXPECT_FALSE(request.Header("Content-Type"));
  EXPECT_FALSE(request.Header("Expect"));
}

TEST_F(BlockingHttp, TellsHowTheRequestEnded) {
  // Without a Content-Length, the closing of the connection is a regular end; with 8 announced and
  // 4 sent, it is a cut. The redirect to /again gets the same answer each time, until the limit of
  // redirects ends it.
  const struct {
    std::string answer;
    BlockingResult::End end;
    std::optional<int64_t> length;
    const char* body;
  } cases[] = {
      {HttpAnswer(404, "gone"), BlockingResult::kComplete, 4, "gone"},
      {"HTTP/1.1 200 OK\r\n\r\nall", BlockingResult::kComplete, {}, "all"},
      {"HTTP/1.1 200 OK\r\nContent-Length: 8\r\n\r\nhalf", BlockingResult::kCutShort, 8, "half"},
      {"", BlockingResult::kFailed, {}, ""},
      {HttpAnswer(302, "", "Location: /again\r\n"), BlockingResult::kFailed, 0, ""},
      {HttpAnswer(302, "", "Location: file:///etc/passwd\r\n"), BlockingResult::kFailed, {}, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.answer);
    ScriptedServer server(c.answer);
    const BlockingResult result = Fetch({server.Url()});
    EXPECT_EQ(result.end, c.end);
    if (c.end != BlockingResult::kFailed) {
      EXPECT_EQ(result.head.content_length, c.length);
    }
    EXPECT_EQ(body_, c.body);
  }
  EXPECT_EQ(Fetch({"file:///etc/passwd"}).end, BlockingResult::kFailed);
}

TEST_F(BlockingHttp, StopsAtTheBodyWithoutAReader) {
  // The length doesn't fit into 32 bits, and a single byte of body is enough to cause the stop.
  ScriptedServer server("HTTP/1.1 200 OK\r\nContent-Length: 99999999999\r\n\r\nx");
  const BlockingResult result = FetchBlocking({server.Url()});
  EXPECT_EQ(result.end, BlockingResult::kStopped);
  EXPECT_EQ(result.head.content_length, 99'999'999'999);
}

TEST_F(BlockingHttp, GivesUpOnASilentServer) {
  setenv("ZENMO_INTERNET_TIMEOUT_MS", "100", 1);
  ScriptedServer server(&ScriptedServer::StaySilent);
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(Fetch({server.Url()}).end, BlockingResult::kFailed);
  // Less than the default of 30 seconds, so passing shows that the setting was used. It is far
  // above 100 ms because libcurl may check progress only about once a second.
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(25));
}

TEST_F(BlockingHttp, UsesTheProxyOfTheEnvironment) {
  ScriptedServer proxy(HttpAnswer(200, "by proxy"));
  // Either variable could exempt the address below from the proxy.
  unsetenv("no_proxy");
  unsetenv("NO_PROXY");
  setenv("http_proxy", proxy.Url("").c_str(), 1);
  Fetch({"http://127.0.0.2:1/song"});
  EXPECT_EQ(body_, "by proxy");
}

TEST_F(BlockingHttp, ChecksCertificatesAndFollowsRedirects) {
  const test::CertificateAuthority authority;
  const test::Nginx nginx({.directives = "location = /old { return 302 /new; }",
                           .certificate = authority.Issue("127.0.0.1")});
  nginx.Put("new", "secret");
  // The test's own authority isn't known yet, so the certificate is refused.
  EXPECT_EQ(Fetch({nginx.Url("/old")}).end, BlockingResult::kFailed);
  setenv("ZENMO_CA_BUNDLE", authority.bundle_path().c_str(), 1);
  // The 6 bytes of "secret" show that the head is that of the last response, not of the redirect.
  EXPECT_EQ(Fetch({nginx.Url("/old")}).head.content_length, 6);
  EXPECT_EQ(body_, "secret");
}

}  // namespace
}  // namespace net
