// Addresses against real servers and proxies, and against some that misbehave.
#include "playcore/sources/network/open_stream.h"

#include <gmock/gmock.h>

#include <future>
#include <thread>

#include "platform/base/encodings.h"
#include "playcore/include/player_settings.h"
#include "playcore/sources/network/testing/short_limits.h"
#include "playcore/sources/protocols/ftp/ftp_stream.h"
#include "tests/support/bytes.h"
#include "tests/support/servers/ftp_server.h"
#include "tests/support/servers/microsocks.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/servers/scripted_server.h"
#include "tests/support/servers/tinyproxy.h"

namespace playcore {
namespace {

using namespace test;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// All bytes; nothing when the address doesn't open.
std::optional<std::string> Fetch(const std::string& url, int64_t* size = nullptr) {
  const StopSignal stop;
  const auto stream = OpenStream(base::UTF8ToWide(url), &stop);
  if (!stream) return std::nullopt;
  if (size) *size = stream->size();
  std::string bytes;
  char chunk[8192];
  for (int count; (count = stream->Read(chunk, sizeof(chunk))) > 0;) bytes.append(chunk, count);
  return bytes;
}

std::string Loopback(uint16_t port) { return "127.0.0.1:" + std::to_string(port); }

class UsingProxy {
 public:
  UsingProxy(const std::string& address, int type) {
    PlayerSettings::GetInstance()->SetProxy({base::UTF8ToWide(address), type, true});
  }
  ~UsingProxy() { PlayerSettings::GetInstance()->SetProxy({}); }
};

std::string Redirect(const std::string& location, int status = 302) {
  return HttpAnswer(status, "", "Location: " + location + "\r\n");
}

// ---- HTTP

std::string OddAddress(uint16_t port) {
  return "http://localhost:p%40ss@" + Loopback(port) + "/a b/歌.mp3?x=1&y=%20";
}

TEST(OpenHttp, AsksForWhatTheAddressNames) {
  ScriptedServer server(HttpAnswer(200, "song"));
  EXPECT_EQ(Fetch(OddAddress(server.port())), "song");
  EXPECT_EQ(server.WaitForRequests(1)[0].head,
            "GET /a%20b/%E6%AD%8C.mp3?x=1&y=%20 HTTP/1.0\r\nAccept: */*\r\nUser-Agent: MSDL\r\n"
            "Authorization: Basic bG9jYWxob3N0OnBAc3M=\r\nHost: " +
                Loopback(server.port()) + "\r\nConnection: Close\r\n\r\n");
  EXPECT_EQ(Fetch("http://localhost:" + std::to_string(server.port())), "song");
  EXPECT_EQ(server.WaitForRequests(2)[1].target, "/");
}

TEST(OpenHttp, JudgesTheAnswer) {
  const struct {
    std::string answer;
    std::optional<std::string> body;
    int64_t size = 0;
  } cases[] = {
      {"ICY 200 OK\r\nicy-name: x\r\n\r\nradio", "radio"},
      {"HTTP/1.0 206 Partial\ncontent-length:2\n\nabcd", "ab", 2},
      {"HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\nabcd", "abcd"},
      {"HTTP/1.1 200 OK\r\nContent-Length: -2\r\n\r\nabcd", "abcd"},
      {"HTTP/1.1 200 OK\r\nContent-Length: 4294967298\r\n\r\nabcd", "abcd", 4'294'967'298},
      {"HTTP/1.1 200 OK\r\nX: " + std::string(65'000, 'x') + "\r\n\r\nabcd", "abcd"},
      {"HTTP/1.1 200 OK\r\nX: " + std::string(66'000, 'x') + "\r\n\r\nabcd", std::nullopt},
      {"HTTP/1.1 200 OK\r\nUnfinished: ", std::nullopt},
      {HttpAnswer(401, "who?"), std::nullopt},
      {HttpAnswer(302, "where?"), std::nullopt},
      {Redirect("/relative"), std::nullopt},
      {"", std::nullopt},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.answer.substr(0, 50));
    ScriptedServer server(c.answer);
    int64_t size = 0;
    EXPECT_EQ(Fetch(server.Url(), &size), c.body);
    EXPECT_EQ(size, c.size);
  }
}

TEST(OpenHttp, FollowsARedirectWithItsOwnLoginButNotIntoTheClear) {
  ScriptedServer target(HttpAnswer(200, "song"));
  for (const int status : {301, 302, 303, 307}) {
    ScriptedServer first(Redirect(target.Url("/b"), status));
    EXPECT_EQ(Fetch(OddAddress(first.port())), "song");
  }
  EXPECT_FALSE(target.WaitForRequests(4)[0].Header("Authorization"));

  ScriptedServer secure(Redirect("https://" + Loopback(target.port()) + "/b"));
  EXPECT_FALSE(Fetch(secure.Url()));
  EXPECT_FALSE(Fetch(secure.Url("/list.asx")));
  EXPECT_EQ(target.connections(), 4);

  ScriptedServer circle([](const HttpRequest& request, TcpConnection& client) {
    client.Send(Redirect("http://" + *request.Header("Host") + "/"));
    return ScriptedServer::kClose;
  });
  EXPECT_FALSE(Fetch(circle.Url()));
  EXPECT_EQ(circle.connections(), 4);
}

TEST(OpenHttp, GoesThroughProxiesAndShowsThemNoPassword) {
  const std::string song = RandomBytes(100'000);
  Nginx nginx({.directives = "auth_basic x; auth_basic_user_file www/users;"});
  nginx.Put("users", "localhost:{PLAIN}p@ss\n");
  nginx.Put("a b/歌.mp3", song);
  {
    Tinyproxy proxy;
    const UsingProxy setting(Loopback(proxy.port()), 2);
    EXPECT_EQ(Fetch(OddAddress(nginx.port())), song);
    EXPECT_EQ(proxy.WaitForRequests(1)[0],
              "GET " + nginx.Url("/a%20b/%E6%AD%8C.mp3?x=1&y=%20 HTTP/1.0"));
    for (const char* secret : {"p%40ss", "p@ss", "bG9jYWxob3N0OnBAc3M"}) {
      EXPECT_THAT(proxy.Log(), Not(HasSubstr(secret)));
    }
  }
  Microsocks proxy("localhost", "s@cks");
  // Those that fail go directly.
  for (const std::string& password :
       {std::string("wrong"), std::string(256, 'x'), std::string("s%40cks")}) {
    const UsingProxy setting("localhost:" + password + "@" + Loopback(proxy.port()), 1);
    EXPECT_EQ(Fetch(OddAddress(nginx.port())), song);
  }
  EXPECT_THAT(proxy.WaitForTunnels(1), ElementsAre(HasSubstr(Loopback(nginx.port()))));
}

TEST(OpenHttp, GivesUpOnASilentServer) {
  const ShortLimits limits;
  g_stream_limits.receive_timeout = base::TimeDelta::FromMilliseconds(50);
  ScriptedServer server(ScriptedServer::StaySilent);
  EXPECT_FALSE(Fetch(server.Url()));
}

// ---- Playlists

TEST(OpenPlaylist, PlaysItsLastEntryThatOpens) {
  Nginx nginx;
  nginx.Put("first.mp3", "first");
  nginx.Put("second.mp3", "second");
  // In pieces and without a length.
  ScriptedServer list([&](const HttpRequest&, TcpConnection& client) {
    client.Send("HTTP/1.0 200 OK\r\n\r\n" + nginx.Url("/first.mp3") + std::string(5000, '\n'));
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    for (const char* name : {"/second.mp3", "/missing.mp3", "/nested.asx"}) {
      client.Send("<ref href=\"" + nginx.Url(name) + "\"/>");
    }
    client.Send(std::string(6000, '\n') + nginx.Url("/first.mp3"));  // behind the limit
    return ScriptedServer::kClose;
  });
  ScriptedServer moved(Redirect(list.Url("/list")));
  EXPECT_EQ(Fetch(moved.Url("/radio.asx")), "second");
}

TEST(OpenPlaylist, PlaysASongThatOnlyHasSuchAName) {
  const std::string song =
      std::string("ID3\3\0", 5) + "http://127.0.0.1/shop" + RandomBytes(20'000);
  ScriptedServer server(HttpAnswer(200, song));
  EXPECT_EQ(Fetch(server.Url("/metal.mp3")), song);
}

// ---- FTP

TEST(OpenFtp, ConnectsToItsServerWhateverPasvNames) {
  const std::string song = RandomBytes(300'000);
  FtpServer server({.passive_address = "127.0.0.2"});
  server.Put("a b/歌.mp3", song);
  int64_t size = 0;
  EXPECT_EQ(Fetch("ftp://localhost:p%40ss@" + Loopback(server.port()) + "/a b/歌.mp3", &size),
            song);
  EXPECT_EQ(size, 300'000);
  EXPECT_THAT(server.WaitForSessions(1),
              ElementsAre("USER localhost", "PASS p@ss", "PASV", "TYPE I", "SIZE /a b/歌.mp3",
                          "RETR /a b/歌.mp3", "QUIT"));
}

TEST(OpenFtp, ListensWhenPasvIsRefusedAndNeedsNoSize) {
  FtpServer server({.refused = "PASV SIZE"});
  server.Put("a.mp3", "song\n");
  setenv("ZENMO_FTP_ANONYMOUS_PASSWORD", "me@localhost", 1);
  int64_t size = -1;
  EXPECT_EQ(Fetch(server.Url("/a.mp3"), &size), "song\n");
  unsetenv("ZENMO_FTP_ANONYMOUS_PASSWORD");
  EXPECT_EQ(size, 0);
  EXPECT_THAT(server.WaitForSessions(1), ElementsAre("USER anonymous", "PASS me@localhost", "PASV",
                                                     StartsWith("PORT 127,0,0,1,"), "TYPE I",
                                                     "SIZE /a.mp3", "RETR /a.mp3", "QUIT"));
}

TEST(OpenFtp, UsesTheExtendedCommandsOverIpv6) {
  for (const char* refused : {"", "EPSV"}) {
    SCOPED_TRACE(refused);
    FtpServer server({.refused = refused, .listens_on_ipv6 = true});
    if (server.ipv6_port() == 0) GTEST_SKIP() << "the machine has no IPv6";
    server.Put("a.mp3", "song");
    ParsedUrl url = *ParseUrl("ftp://localhost/a.mp3");
    url.host = "::1";  // as a name may lead to; an address can't say it
    url.port = server.ipv6_port();
    {
      const StopSignal stop;
      FtpStream stream(url, {}, &stop);
      ASSERT_TRUE(stream.Start());
      char bytes[8] = {};
      stream.Read(bytes, sizeof(bytes) - 1);
      EXPECT_STREQ(bytes, "song");
    }
    const std::vector<std::string> commands = server.WaitForSessions(1);
    EXPECT_THAT(commands, Contains("EPSV"));
    EXPECT_THAT(commands, Contains(StartsWith("EPRT |2|::1|")).Times(*refused ? 1 : 0));
  }
}

TEST(OpenFtp, SendsNoCommandOfTheAddressAndTriesFourTimes) {
  FtpServer server;
  server.Put("a.mp3", "song");
  const std::string at = "@" + Loopback(server.port());
  for (const std::string& url :
       {server.Url("/a.mp3%0D%0ADELE a.mp3"), server.Url("/a.mp3%00"),
        "ftp://localhost%0ADELE" + at + "/a.mp3", "ftp://localhost:p%0DDELE" + at + "/a.mp3"}) {
    EXPECT_FALSE(Fetch(url)) << url;
  }
  EXPECT_FALSE(Fetch(server.Url("/missing.mp3")));
  const std::vector<std::string> commands = server.WaitForSessions(4);
  EXPECT_THAT(commands, Contains(StartsWith("USER")).Times(4));
  EXPECT_THAT(commands, Contains("RETR /missing.mp3").Times(4));
}

// The test speaks for the server, on 127.0.0.2. Its own connections come from 127.0.0.1.
class ScriptedFtp : public testing::Test {
 protected:
  ~ScriptedFtp() override { stop_.Raise(); }

  void Accept() { control_ = TcpConnection::Accept(listener_); }
  std::string Command() {
    std::string line;
    for (std::string c; !line.ends_with("\r\n") && !(c = control_->Read(1)).empty();) line += c;
    return line;
  }
  std::string Say(const std::string& reply) {
    control_->Send(reply);
    return Command();
  }

  const ReservedPort port_;
  const base::ScopedFD listener_ = TcpConnection::Listen(port_.number(), "127.0.0.2");
  std::optional<TcpConnection> control_;
  StopSignal stop_;
  std::future<bool> opened_ = std::async(std::launch::async, [this] {
    return OpenStream(L"ftp://127.0.0.2:" + std::to_wstring(port_.number()) + L"/a", &stop_) !=
           nullptr;
  });
};

TEST_F(ScriptedFtp, TakesNoDataFromAStrangerAndSaysQuitWhenStopped) {
  Accept();
  EXPECT_EQ(Say("220-Hello\r\n500 is no end\r\n220-nor this\r\n220 Ready\r\n"),
            "USER anonymous\r\n");
  EXPECT_EQ(Say("230 No password needed\r\n"), "PASV\r\n");
  int high = 0, low = 0;
  ASSERT_EQ(sscanf(Say("227 No numbers\r\n").c_str(), "PORT 127,0,0,1,%d,%d", &high, &low), 2);
  EXPECT_EQ(Say("200 Fine\r\n"), "TYPE I\r\n");
  EXPECT_EQ(Say("500 Never mind\r\n"), "SIZE /a\r\n");
  EXPECT_EQ(Say("213 5\r\n"), "RETR /a\r\n");
  control_->Send("150 Here it comes\r\n");

  EXPECT_FALSE(TcpConnection::Connect(high * 256 + low, "127.0.0.3"));
  auto stranger = TcpConnection::Connect(high * 256 + low);
  ASSERT_TRUE(stranger);
  EXPECT_EQ(stranger->ReadToEnd(), "");
  stop_.Raise();
  EXPECT_FALSE(opened_.get());
  EXPECT_EQ(Command(), "QUIT\r\n");
}

TEST_F(ScriptedFtp, LeavesAServerWhoseReplyNeverEnds) {
  for (int attempt = 0; attempt < 4; ++attempt) {
    Accept();
    while (control_->Send("220-and so on, and so on, and so on, and so on, and so on\r\n")) {
    }
  }
  EXPECT_FALSE(opened_.get());
}

}  // namespace
}  // namespace playcore
