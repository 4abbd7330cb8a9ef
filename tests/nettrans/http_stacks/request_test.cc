// Requests with a completion, by both stacks.
#include <csignal>
#include <filesystem>

#include "platform/base/path_service.h"
#include "platform/win32/child_process.h"
#include "tests/nettrans/http_stacks/stack_host.h"

namespace nettrans_testing {
namespace {

using test::HttpAnswer;
using test::Nginx;
using test::ScriptedServer;
using testing::ElementsAre;
using testing::IsEmpty;

TEST_P(BothStacks, ChecksTheCertificateOfAnAddressAgainstTheName) {
  const test::CertificateAuthority authority;
  const Nginx good({.addresses = {"127.0.0.2"}, .certificate = authority.Issue("localhost")});
  const Nginx bad({.addresses = {"127.0.0.2"}, .certificate = authority.Issue("other.test")});
  good.Put("a", "secret");
  const ScopedVariable bundle("ZENMO_CA_BUNDLE", authority.bundle_path());
  {
    StackHost host(GetParam(), LocalhostAt({"127.0.0.2"}, 0, good.port()));
    const base::Time before = base::Time::Now();
    EXPECT_EQ(host.Get(LocalhostUrl(good.port(), "/a", "https")), (Answer{0, 200, "secret"}));
    ASSERT_THAT(host.Attempts(), ElementsAre("0"));
    const NetQualityStatData quality = host.qualities.All()[0];
    EXPECT_EQ(quality.host, "localhost");
    EXPECT_EQ(quality.success, 1);
    EXPECT_EQ(quality.remoteAddress, "127.0.0.2");
    EXPECT_EQ(quality.scheme, NetQualityStatData::kHttps);
    EXPECT_GE(quality.startTime, before.ToInternalValue());
    // The time measured here encloses the whole request, so the reported duration can't be longer.
    EXPECT_LE(quality.elapsed, (base::Time::Now() - before).InMilliseconds());
    EXPECT_EQ(good.WaitForRequests(1)[0].host, "localhost");
  }
  StackHost host(GetParam(), LocalhostAt({"127.0.0.2"}, 0, bad.port()));
  // The pool goes on to localhost itself, where nobody listens.
  EXPECT_EQ(host.Get(LocalhostUrl(bad.port(), "/a", "https")).result, PoolOr(7, -3));
  // An attempt reads as its class, then the error and the HTTP status. 60 is curl's code for a
  // certificate that fails the check. The pool then tries once more and ends with 7, curl's failed
  // connection, while the other stack stops after the first attempt.
  EXPECT_EQ(host.Attempts()[0], PoolOr("7(60)(0)", "7(-3)(0)"));
  EXPECT_EQ(host.Attempts().size(), PoolOr(2u, 1u));
}

// The certificate fits the address, so only its unknown authority can make the request fail.
// Unlike in the test above, ZENMO_CA_BUNDLE isn't set here.
TEST_P(BothStacks, TrustsNoAuthorityButTheSystemsByDefault) {
  const test::CertificateAuthority authority;
  const Nginx nginx({.certificate = authority.Issue("127.0.0.1")});
  EXPECT_EQ(StackHost(GetParam()).Get(nginx.Url()).result, PoolOr(60, -3));
}

TEST_P(BothStacks, LetsAProcessEndInTheMidstOfItsRequests) {
  const test::CertificateAuthority authority;
  // Without keep-alive the server closes each connection after its answer, so the child is making
  // new connections and TLS handshakes all the time, also while it ends.
  const Nginx nginx({.directives = "location / { keepalive_timeout 0; return 200; }",
                     .certificate = authority.Issue("127.0.0.1")});
  const ScopedVariable bundle("ZENMO_CA_BUNDLE", authority.bundle_path());
  const auto host =
      ChildProcess::Start({base::OwnModuleFolder().Append(L"abrupt_network_host").AsUTF8(),
                           PoolOr("pool", "url"), nginx.Url(), WorkFolder("abrupt").AsUTF8()});
  ASSERT_TRUE(host);
  // A child that hangs is killed after a minute, so that it doesn't outlive the test.
  if (!host->Wait(base::TimeDelta::FromSeconds(60))) kill(host->id(), SIGKILL);
  // The child exits with 1 as soon as an answer has a status other than 200, so 0 stands for good
  // answers as well as for an orderly end.
  EXPECT_EQ(host->exit_code(), 0);
}

TEST_P(BothStacks, TriesTheServersInTurnAndRemembersWhichWorked) {
  // The host itself is the third answer.
  const Nginx nginx({.directives = "if ($server_addr != 127.0.0.1) { return 500; }",
                     .addresses = {"127.0.0.1", "127.0.0.2", "127.0.0.3"}});
  nginx.Put("a", "third");
  StackHost host(GetParam(), LocalhostAt({"127.0.0.2", "127.0.0.3"}, nginx.port()));
  const std::string url = LocalhostUrl(nginx.port(), "/a");

  EXPECT_EQ(host.Get(url, {{"Hostile", "no"}}), (Answer{0, 200, "third"}));
  // The transfers themselves went well, hence the error 0; the status 500 alone sends the request
  // on to the next server.
  EXPECT_THAT(host.Attempts(), ElementsAre("7(0)(500)", "7(0)(500)", "0"));
  EXPECT_EQ(host.Get(url), (Answer{0, 200, "third"}));
  // Attempts() lists everything since the host was made. The second request adds a single "0", so
  // it went straight to the address that had worked.
  EXPECT_THAT(host.Attempts(), ElementsAre("7(0)(500)", "7(0)(500)", "0", "0"));
  EXPECT_EQ(nginx.WaitForRequests(4)[3].address, "127.0.0.1");
  // Four attempts give two answers: the completion runs once for each request, not for each server
  // tried.
  EXPECT_EQ(host.answers.All().size(), 2u);
}

TEST_P(BothStacks, GoesOnAfterAnAnswerThatIsCutShortAndRepeatsTheRequest) {
  // The header promises 10 bytes, but the connection ends after the 4 of "half".
  ScriptedServer cut("HTTP/1.1 200 OK\r\nContent-Length: 10\r\n\r\nhalf", "127.0.0.2");
  // After the listed server the request goes to localhost itself at the port of the URL, so the
  // second listener has to use the same number.
  const base::ScopedFD listener = test::TcpConnection::Listen(cut.port());
  StackHost host(GetParam(), LocalhostAt({"127.0.0.2"}, cut.port()));
  host->NonblockingCUrlPostData(LocalhostUrl(cut.port()), {{"Hostile", "no"}}, "body", 4, 0,
                                host.Completion());

  std::optional<test::TcpConnection> second = test::TcpConnection::Accept(listener);
  const test::HttpRequest request = second->ReadRequest().value();
  second->Send(HttpAnswer(200, "whole"));
  EXPECT_EQ(request.body, "body");
  EXPECT_EQ(request.Header("Hostile"), "no");
  // The first four bytes are dropped, not put in front of the second body.
  EXPECT_EQ(host.answers.WaitFor(1)[0], (Answer{0, 200, "whole"}));
  // 18 is curl's code for a partial transfer, and the pool still reports the status 200 that came
  // before the break. The other stack reports its own error and no status.
  EXPECT_THAT(host.Attempts(), ElementsAre(PoolOr("7(18)(200)", "7(-2)(0)"), "0"));
}

TEST_P(BothStacks, EndsWithTheOutcomeOfTheLastAttempt) {
  const Nginx nginx({.directives = "absolute_redirect off;"
                                   "location = /old { return 302 /a; }"
                                   "location = /loop { return 302 /loop; }"
                                   "location = /ftp { return 302 ftp://127.0.0.1/a; }"
                                   "location = /none { return 404 missing; }"
                                   "location = /denied { return 401 denied; }"
                                   "location = /empty { return 204; }"});
  nginx.Put("a", "new");
  // The request below contains the same raw space and UTF-8 bytes, so the file is found only if
  // the stack escapes them.
  nginx.Put("b \xC3\xA4", "escaped");
  const test::ReservedPort dead;
  // A label of this length is refused before any name server is asked.
  const std::string nameless = "http://" + std::string(70, 'x') + ".invalid/";
  // Each case has one answer for each stack and a class that both share. For a 404 or 401 the pool
  // gives result 0 without the body and the other stack passes the body on, yet both report class
  // 7. The pool's errors are curl's: 47 for too many redirects, 1 for an unsupported protocol, 7
  // for a failed connection and 6 for a name that can't be resolved.
  const struct {
    std::string url;
    Answer pool;
    Answer url_requests;
    int result_class;
  } cases[] = {
      {nginx.Url("/old"), {0, 200, "new"}, {0, 200, "new"}, 0},
      {nginx.Url("/b \xC3\xA4"), {0, 200, "escaped"}, {0, 200, "escaped"}, 0},
      {nginx.Url("/empty"), {0, 204}, {0, 204}, 0},
      {nginx.Url("/none"), {0, 404}, {0, 404, "missing"}, 7},
      {nginx.Url("/denied"), {0, 401}, {0, 401, "denied"}, 7},
      {nginx.Url("/loop"), {47, 302}, {-2, 0}, 7},
      {nginx.Url("/ftp"), {1, 302}, {-2, 0}, 7},
      {LocalhostUrl(dead.number()), {7, 0}, {-2, 0}, 7},
      {nameless, {6, 0}, {-105, 0}, 1},
  };
  // The variable names a proxy at a port where nobody listens, so a stack that obeyed it would
  // fail even the cases that should succeed.
  const ScopedVariable ignored("http_proxy", LocalhostUrl(dead.number()));
  StackHost host(GetParam());
  for (const auto& c : cases) {
    SCOPED_TRACE(c.url);
    EXPECT_EQ(host.Get(c.url), PoolOr(c.pool, c.url_requests));
    EXPECT_EQ(host.qualities.All().back().resultClass, c.result_class);
  }
}

// The pool sends the fields as a form body. The other stack also sends a POST, but with an empty
// body and the fields in the query, joined with "&" if the URL already has one: /form?c=3 becomes
// /form?c=3&a=1&b=2.
TEST_P(BothStacks, SendsFieldsAsTheBodyOrAsTheQuery) {
  ScriptedServer server(HttpAnswer(200, "ok"));
  StackHost host(GetParam());
  const HttpPairs fields = {{"a", "1"}, {"b", "2"}};
  EXPECT_EQ(host.PostForm(server.Url("/form"), fields), (Answer{0, 200, "ok"}));
  host.PostForm(server.Url("/form?c=3"), fields);
  // This URL has no path before its query, so the stack has to put in the "/" that the request
  // line needs.
  host.Get(server.Url("") + "?d=4");

  const std::vector<test::HttpRequest> requests = server.WaitForRequests(3);
  EXPECT_EQ(requests[0].method, "POST");
  EXPECT_EQ(requests[0].body, PoolOr("a=1&b=2", ""));
  EXPECT_EQ(requests[0].target, PoolOr("/form", "/form?a=1&b=2"));
  EXPECT_EQ(requests[0].Header("Content-Type").value_or(""),
            PoolOr("application/x-www-form-urlencoded", ""));
  EXPECT_EQ(requests[1].target, PoolOr("/form?c=3", "/form?c=3&a=1&b=2"));
  EXPECT_EQ(requests[2].target, "/?d=4");
}

TEST_P(BothStacks, RefusesWhatWouldForgeHeaders) {
  StackHost host(GetParam());
  const std::string url = "http://127.0.0.1:1/";
  // Line breaks are tried in the URL, in the value of a header and in the name of a header. Sent
  // as they are, they would start a header line of their own.
  const std::pair<std::string, HttpPairs> cases[] = {
      {url + " HTTP/1.1\r\nX: y", {}}, {url, {{"A", "b\nX: y"}}}, {url, {{"X: y\rA", "b"}}}};
  for (const auto& [forged, headers] : cases) {
    Download download;
    EXPECT_THAT(
        (std::vector{host->NonblockingCUrlGet(forged, 0, headers, host.Completion()),
                     host->NonblockingCUrlPost(forged, {}, headers, 0, host.Completion()),
                     host->NonblockingCUrlPostData(forged, headers, "x", 1, 0, host.Completion()),
                     host->HttpStreamDownload(forged, 0, 0, headers, download.NewNotify())}),
        testing::Each(NetworkError::kBadUrl));
    // A refused download must still let go of its notify object, as nobody else would free it.
    EXPECT_EQ(download.freed.All().size(), 1u);
  }
  // The answers are checked after the release, so that a completion run during the shutdown would
  // be noticed too.
  host.Release();
  EXPECT_THAT(host.answers.All(), IsEmpty());
}

TEST_P(BothStacks, NeedsAStartedNetworkAndWorksAfterASecondStart) {
  ScriptedServer server(HttpAnswer(200, "ok"));
  Download download;
  StackHost host(GetParam());
  EXPECT_EQ(host.Get(server.Url()).body, "ok");
  host->Stop();

  // Both stacks refuse posts while the network is stopped. The pool refuses the get and the
  // download as well, but the other stack accepts them and lets them fail later.
  const NetworkError refused = NetworkError::kNotRunning;
  EXPECT_EQ(host->NonblockingCUrlPost(server.Url(), {}, {}, 0, nullptr), refused);
  EXPECT_EQ(host->NonblockingCUrlPostData(server.Url(), {}, "x", 1, 0, nullptr), refused);
  EXPECT_EQ(host->NonblockingCUrlGet(server.Url(), 0, {}, nullptr),
            PoolOr(refused, NetworkError::kOk));
  EXPECT_EQ(host->HttpStreamDownload(server.Url(), 0, 0, {}, download.NewNotify()),
            PoolOr(refused, NetworkError::kOk));
  download.freed.WaitFor(1);
  // The pool has reported only the get from before the stop. The other stack also reports the two
  // requests that it accepted, which makes 3, and these may still be on their way.
  const size_t heard = host.qualities.WaitFor(PoolOr(1, 3)).size();

  host.Start();
  EXPECT_EQ(host.Post(server.Url(), "x").body, "ok");
  EXPECT_EQ(host.qualities.All().size(), heard + 1);
}

// The completion starts two requests while it runs. The pool refuses the ftp URL at once, so it
// never answers; the other stack accepts it and answers with -9. That is why one stack gives one
// answer and the other gives two.
TEST_P(BothStacks, LetsACompletionStartTheNextRequest) {
  ScriptedServer server(HttpAnswer(200, "ok"));
  StackHost host(GetParam());
  host->NonblockingCUrlGet(server.Url(), 0, {}, [&](auto...) {
    EXPECT_EQ(host->NonblockingCUrlGet("ftp://127.0.0.1/", 0, {}, host.Completion()),
              PoolOr(NetworkError::kBadUrl, NetworkError::kOk));
    // Even a request that is bound to fail must not run its completion inside the call that starts
    // it.
    EXPECT_THAT(host.answers.All(), IsEmpty());
    host->NonblockingCUrlPostData(server.Url(), {}, "x", 1, 0, host.Completion());
  });
  const auto expected = PoolOr<std::vector<Answer>>({{0, 200, "ok"}}, {{-9, 0}, {0, 200, "ok"}});
  EXPECT_EQ(host.answers.WaitFor(expected.size()), expected);
}

TEST_P(BothStacks, GivesEachOf200RequestsItsOwnAnswer) {
  const Nginx nginx({.directives = "return 200 $uri;"});
  // Declared before the host, so that it is still there for any completion that runs while the
  // host is destroyed.
  Told<bool> right;
  StackHost host(GetParam());
  for (int i = 0; i < 200; ++i) {
    const std::string path = "/" + std::to_string(i);
    // The server answers with the path it was asked for, so an answer handed to the wrong request
    // wouldn't match.
    host->NonblockingCUrlGet(nginx.Url(path), 0, {},
                             [&right, path](auto, int32_t, const uint8_t* data, int32_t length) {
                               right.Add(std::string(data, data + length) == path);
                             });
  }
  EXPECT_EQ(right.WaitFor(200), std::vector(200, true));
}

TEST_P(BothStacks, CollectsNoBodyAbove256MiB) {
#ifdef ZENMO_SANITIZED
  GTEST_SKIP() << "a sanitizer would need gigabytes and minutes";
#endif
  const Nginx nginx;
  // The file is one byte above the limit, 268,435,457 bytes. Growing it by resize writes no data.
  std::filesystem::resize_file(nginx.Put("huge", ""), (256 << 20) + 1);
  // 23 is curl's code for a receiver that didn't take the data. The pool still reports the status,
  // which came ahead of the body.
  EXPECT_EQ(StackHost(GetParam()).Get(nginx.Url("/huge")), PoolOr(Answer{23, 200}, Answer{-2, 0}));
}

TEST_P(BothStacks, TimesOutAtAServerThatNeverAnswers) {
  ScriptedServer silent(ScriptedServer::StaySilent);
  StackHost host(GetParam());
  host.Get(LocalhostUrl(test::ReservedPort().number()));  // uses the try without User-Agent up
  // 28 is curl's code for a timeout. Timeouts have the class 2, unlike the failed connections
  // above with 7.
  EXPECT_EQ(host.Get(silent.Url()), (Answer{PoolOr(28, -7), 0}));
  EXPECT_EQ(host.Attempts().back(), PoolOr("2(28)(0)", "2(-7)(0)"));
}

}  // namespace
}  // namespace nettrans_testing
