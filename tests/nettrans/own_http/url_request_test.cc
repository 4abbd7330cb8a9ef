// URLs by the own client: answers, redirects, streams, and servers that fail.
#include <gmock/gmock.h>
#include <poll.h>
#include <sys/socket.h>

#include "nettrans/testing/configuration_server.h"
#include "tests/nettrans/own_http/http_host.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/stay_off_the_network.h"

namespace nettrans_testing {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The pattern repeats after 23 letters, which fits no block of a power of two: 1024 is 44 * 23 +
// 12, so the second such block begins with "m" and not with "a". A misplaced block therefore
// shows.
std::string Letters() {
  std::string letters(1'000'000, ' ');
  for (size_t i = 0; i < letters.size(); ++i) letters[i] = static_cast<char>('a' + i % 23);
  return letters;
}

std::string RedirectTo(const std::string& location) {
  // The location goes in as it is, line breaks included, which a case below makes use of.
  return HttpAnswer(302, "", "Location: " + location + "\r\n");
}

TEST(UrlRequest, GetsAMillionLettersHoweverTheyAreSent) {
  const test::Nginx nginx({.directives = R"(
      location = /packed { gzip on; gzip_types *; }
      location = /moved { return 302 /plain; })"});
  const HttpOutcome whole = {0, 200, Letters()};
  nginx.Put("plain", whole.body);
  nginx.Put("packed", whole.body);
  HttpHost host;

  HttpCompleted plain;
  host.network->NonblockingHttpGet(nginx.Url("/plain"), {}, 0, plain.callback());
  EXPECT_EQ(plain.Wait(), whole);

  const INetwork::HttpPairs gzip = {{"Accept-Encoding", "gzip"}};
  // The longest timeout has to work as well, without an overflow that would make it end at once.
  EXPECT_EQ(host.Fetch(nginx.Url("/packed"), {.headers = gzip, .timeout_ms = INT32_MAX}), whole);
  const auto as_sent = zenmo::Make<RecordingReceiver>();
  // A receiver gets the packed bytes as they come, while the completion above got them unpacked.
  // The letters repeat so much that they pack to less than a tenth.
  host.Fetch(nginx.Url("/packed"), {.headers = gzip, .receiver = as_sent});
  EXPECT_EQ(as_sent->calls[0], "status 200, length -1") << "chunked";
  EXPECT_LT(as_sent->body.size(), 100'000u);

  // Comes before the request for the moved page, since changed_url would otherwise still hold that
  // page's URL.
  EXPECT_EQ(host.FetchAndWait(nginx.Url("/plain"), {}), whole);
  EXPECT_EQ(host.changed_url, "");
  EXPECT_EQ(host.FetchAndWait(nginx.Url("/moved"), {}), whole);
  EXPECT_EQ(host.changed_url, nginx.Url("/plain"));
}

TEST(UrlRequest, StreamsARangeAndKeepsItsConnection) {
  const test::Nginx nginx;
  nginx.Put("letters", Letters());
  HttpHost host;
  // The 2500 bytes come in blocks of 1024, 1024 and 452, and a call with 0 bytes marks the end.
  // Positions count from the start of the range, while the total is that of the whole file. The
  // outcome has no body, because the receiver took it.
  const auto receiver = zenmo::Make<RecordingReceiver>(
      zenmo::RequestOptions::Values{.block_size = 1024, .range_start = 100, .range_length = 2500});
  EXPECT_EQ(host.Fetch(nginx.Url("/letters"), {.keep_alive = true, .receiver = receiver}),
            (HttpOutcome{0, 206}));
  EXPECT_THAT(receiver->calls, ElementsAre("status 206, length 2500", "1024 at 0 of 1000000",
                                           "1024 at 1024 of 1000000", "452 at 2048 of 1000000",
                                           "0 at 2500 of 1000000"));
  EXPECT_EQ(receiver->body, Letters().substr(100, 2500));

  // The key of the first request, given as the session, leads the second one to the connection
  // that keep_alive left open.
  EXPECT_EQ(host.Fetch(nginx.Url("/letters"), {.session_id = receiver->key}).body, Letters());
  const auto requests = nginx.WaitForRequests(2);
  EXPECT_EQ(requests[0].connection, requests[1].connection);
}

TEST(UrlRequest, EndsAsItsLastAttemptDid) {
  // The two ways to ask report differently. For a 404 the completion gets 0 and leaves the
  // judgement to the status, while the waiting call returns 8. After an answer that is cut short,
  // with 4 of 9 bytes, the completion still gets the status 200 and the waiting call leaves it at
  // 0; neither passes on the half.
  const struct {
    const char* what;
    std::string answer;
    HttpOutcome completed;
    HttpOutcome waited;
  } cases[] = {
      {"not found", HttpAnswer(404, "no"), {0, 404, "no"}, {8, 404, "no"}},
      {"cut short", "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf", {9, 200}, {9}},
      {"no answer", "", {9}, {9}},
      {"a redirect to nowhere", HttpAnswer(302, ""), {0, 302}, {0, 302}},
      {"a redirect that forges lines", RedirectTo("/a\nB: c"), {9, 302}, {9}},
      {"a redirect to TLS", RedirectTo("https://127.0.0.1:1/"), {9}, {9}},
      {"a redirect to no URL", RedirectTo("http://127.0.0.1:port/"), {3}, {3, -1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Each request below has a host of its own, so nothing learned from one attempt affects
    // another.
    ScriptedServer server(c.answer);
    EXPECT_EQ(HttpHost().Get(server.Url()), c.completed);
    EXPECT_EQ(HttpHost().FetchAndWait(server.Url(), {}), c.waited);
  }
}

TEST(UrlRequest, RefusesWhatCantBeSent) {
  ScriptedServer server(HttpAnswer(200, ""));
  HttpHost host;
  EXPECT_EQ(host.Get("http:///x").result, 12);
  // A line break in a URL, in a header's value or in a parameter's name would begin a line of its
  // own in the request, so the request is refused.
  EXPECT_EQ(host.Get(server.Url("/\r\nA: b")).result, 12);
  EXPECT_EQ(host.Fetch(server.Url(), {.headers = {{"A", "b\nC: d"}}}).result, 12);
  EXPECT_EQ(host.Fetch(server.Url(), {.parameters = {{"a\n", "b"}}}).result, 12);
  EXPECT_EQ(host.Get("https://127.0.0.1/?next=http://x").result, 9);
  host.network->Stop();
  EXPECT_EQ(host.Get(server.Url()).result, 7);
  // The refusals come before a connection is made.
  EXPECT_EQ(server.connections(), 0);
}

TEST(UrlRequest, AsksTheServerThatWorkedFirstNextTime) {
  ScriptedServer live(HttpAnswer(200, "page"), "127.0.0.9");
  // Nothing listens here, so the attempt ends as soon as it connects.
  const test::ReservedPort dead;
  HttpHost host(ServersForHost({dead.number()}));
  const auto first = zenmo::Make<RecordingReceiver>();
  EXPECT_EQ(host.Fetch(live.Url(), {.receiver = first}), (HttpOutcome{0, 200}));
  EXPECT_THAT(first->calls, testing::Contains("connect failed"));
  const auto next = zenmo::Make<RecordingReceiver>();
  EXPECT_EQ(host.Fetch(live.Url(), {.receiver = next}), (HttpOutcome{0, 200}));
  // Had the list's order been used again, the first call would have been "connect failed".
  EXPECT_EQ(next->calls[0], "status 200, length 4");
}

// The request passes four servers. The first redirects it to one that answers 500, which ends the
// first attempt; the second server cuts its answer short; the last one has the page. What the
// redirect changed, namely the target, the body and the Referer, must not reach the later
// attempts.
TEST(UrlRequest, BeginsEachAttemptFromTheCallersRequest) {
  ScriptedServer elsewhere(HttpAnswer(500, ""));
  ScriptedServer redirects(RedirectTo(elsewhere.Url("/new")));
  ScriptedServer cuts("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf");
  ScriptedServer last(HttpAnswer(200, "page"), "127.0.0.9");
  HttpHost host(ServersForHost({redirects.port(), cuts.port()}));
  HttpCompleted completed;
  const std::string url = last.Url("/old");
  host.network->NonblockingHttpPost("http://name:secret@" + url.substr(7), {{"a", "1"}}, {},
                                    nullptr, 0, -1, completed.callback());
  EXPECT_EQ(completed.Wait(), (HttpOutcome{0, 200, "page"}));

  const HttpRequest redirected = elsewhere.WaitForRequests(1)[0];
  // The redirect keeps the method but drops the body, so nothing follows the target.
  EXPECT_EQ(redirected.method + " " + redirected.target + redirected.body, "POST /new");
  // The Referer is the old URL without the login.
  EXPECT_EQ(redirected.Header("Referer"), url);
  for (ScriptedServer* server : {&cuts, &last}) {
    const HttpRequest request = server->WaitForRequests(1)[0];
    EXPECT_EQ(request.target + " " + request.body, "/old a=1");
    EXPECT_EQ(request.Header("Host"), "127.0.0.9:" + std::to_string(last.port()));
    EXPECT_EQ(request.Header("Referer"), std::nullopt);
  }
}

TEST(UrlRequest, NamesPagesAsServersReadThem) {
  // Nginx returns $request_uri just as it was sent, so the pages show the escapes that the client
  // made. With absolute_redirect off the Location stays a bare path, with a space in it.
  const test::Nginx nginx({.directives = R"(
      absolute_redirect off;
      location = /moved { return 302 "/new page"; }
      location / { return 200 $request_uri; })"});
  const std::string server = nginx.Url("");
  const std::pair<std::string, std::string> cases[] = {
      {server + "/a b?c d#e", "/a%20b?c%20d"},
      {server + "?x=1", "/?x=1"},
      {server.substr(7) + "/plain", "/plain"},
      {server + "/moved", "/new%20page"},
  };
  HttpHost host;
  for (const auto& [url, page] : cases) EXPECT_EQ(host.Get(url), (HttpOutcome{0, 200, page}));
}

TEST(UrlRequest, AsksAnotherNameOfItsHostForThatName) {
  ScriptedServer server(HttpAnswer(200, "page"));
  ConfigurationServer lists({.url_host_map = R"([{"host_key":"127.0.0.9","version":"1",
                                                  "url_hosts":[{"url_host":"localhost"}]}])"});
  // Has to be set before the host is made, since its constructor already waits for the lists.
  setenv("ZENMO_CONFIGURATION_HOST", lists.host().c_str(), 1);
  const std::string port = ":" + std::to_string(server.port());
  EXPECT_EQ(HttpHost().Get("http://127.0.0.9" + port), (HttpOutcome{0, 200, "page"}));
  EXPECT_EQ(server.WaitForRequests(1)[0].Header("Host"), "localhost" + port);
  test::StayOffTheNetwork();
}

TEST(UrlRequest, TakesNoSecretsToAnotherHost) {
  // Declared first, because the handler of the other server refers to it.
  ScriptedServer elsewhere(HttpAnswer(200, ""), "127.0.0.2");
  ScriptedServer first([&](const HttpRequest& request, TcpConnection& client) {
    client.Send(RedirectTo(request.target == "/old" ? "/new" : elsewhere.Url()));
    return ScriptedServer::kClose;
  });
  // The name "authorization" is in small letters, so the header has to be recognized whatever its
  // case.
  HttpHost().Fetch(first.Url("/old"), {.headers = {{"authorization", "secret"},
                                                   {"Cookie", "secret"},
                                                   {"Host", "first.test"},
                                                   {"X-Player", "1"}}});
  // The redirect to "/new" stays on the same host, so the cookie goes along.
  EXPECT_EQ(first.WaitForRequests(2)[1].Header("Cookie"), "secret");
  const HttpRequest request = elsewhere.WaitForRequests(1)[0];
  EXPECT_THAT(request.head, testing::Not(HasSubstr("secret")));
  // The caller's Host was meant for the first server and gives way to the address of the new one,
  // while a header such as X-Player goes on.
  EXPECT_EQ(request.Header("Host"), elsewhere.Url("").substr(7));
  EXPECT_EQ(request.Header("X-Player"), "1");
}

// Runs in the child process of the test below. The filter is set before the host exists, so that
// it applies to both requests.
void GetAMovedPageWithALogin() {
  setenv("ZENMO_LOG_FILTER", ".*", 1);
  ScriptedServer server([](const HttpRequest& request, TcpConnection& client) {
    client.Send(request.target == "/old" ? RedirectTo("/new") : HttpAnswer(200, ""));
    return ScriptedServer::kClose;
  });
  HttpHost().Get("http://name:secret@" + server.Url("/old").substr(7));
}

// In a process of its own: the setting is read once.
TEST(UrlRequestDeathTest, LogsNoLoginAfterARedirect) {
  // This style runs the test program anew for the child, which therefore hasn't read the setting
  // yet; a plain fork would inherit what earlier tests made it read.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // The line for "/new" proves that requests are logged at all, without which the missing secret
  // would mean nothing. The _exit ends the child with 0 right after the request.
  EXPECT_EXIT((GetAMovedPageWithALogin(), _exit(0)), testing::ExitedWithCode(0),
              testing::AllOf(HasSubstr("requestUri=/new"), testing::Not(HasSubstr("secret"))));
}

// The number in the target is the count of redirects still to come. Each Location is a bare
// number, which relative to "/20" gives "/19", and so on down to "/0" with the page.
TEST(UrlRequest, FollowsTwentyRedirectsOnOneConnection) {
  ScriptedServer server([](const HttpRequest& request, TcpConnection& client) {
    const int left = std::stoi(request.target.substr(1));
    const std::string next = "Connection: keep-alive\r\nLocation: " + std::to_string(left - 1);
    client.Send(left == 0 ? HttpAnswer(200, "") : HttpAnswer(302, "", next + "\r\n"));
    return ScriptedServer::kKeepOpen;
  });
  HttpHost host;
  EXPECT_EQ(host.Get(server.Url("/20")), (HttpOutcome{0, 200}));
  EXPECT_EQ(server.connections(), 1);
  // From "/21" the twentieth redirect leads to "/1", whose answer is one redirect too many. That
  // ends the request with the status of that answer.
  EXPECT_EQ(host.Get(server.Url("/21")), (HttpOutcome{9, 302}));
  EXPECT_EQ(server.connections(), 2) << "no further attempt";
}

// Never silent, so only the core can end it.
ScriptedServer::Then SendWithoutEnd(const HttpRequest&, TcpConnection& client) {
  // Without a Content-Length the body lasts until the connection closes. Send fails once the core
  // has closed its end, which ends the loop and lets the test see it.
  client.Send("HTTP/1.1 200 OK\r\n\r\n");
  while (client.Send("x")) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  return ScriptedServer::kClose;
}

TEST(UrlRequest, ClosesAnAttemptWhoseTimeIsUp) {
  ScriptedServer endless(SendWithoutEnd);
  ScriptedServer live(HttpAnswer(200, "page"), "127.0.0.9");
  HttpHost host(ServersForHost({endless.port()}));
  const auto receiver = zenmo::Make<RecordingReceiver>();
  // The endless server uses up the time of the first attempt, and the request still succeeds with
  // the second.
  EXPECT_EQ(host.FetchAndWait(live.Url(), {.timeout_ms = 3000, .receiver = receiver}),
            (HttpOutcome{0, 200}));
  endless.WaitForEnds(1);
  // The receiver keeps what the first attempt gave it, so the page comes after a row of "x".
  EXPECT_THAT(receiver->body, testing::MatchesRegex("x+page"));
  EXPECT_THAT(receiver->calls, testing::Not(testing::Contains("broken")));
}

TEST(UrlRequest, ClosesItsConnectionWhenItIsCancelledOrStopped) {
  ScriptedServer endless(SendWithoutEnd);
  HttpHost host;
  HttpCompleted completed;
  host.network->NonblockingHttpWithHostPort(endless.port(), false, false, 7, "ab", 2, -1,
                                            "127.0.0.1", completed.command_callback());
  // Makes sure that the request is under way, so that the cancelling hits an open connection and
  // not a command that is still queued.
  endless.WaitForRequests(1);
  host.network->CancelCommand(7);
  EXPECT_EQ(completed.Wait().result, 10);
  endless.WaitForEnds(1);

  // The call blocks until the stop ends it, so it needs a thread of its own. The numbers of
  // requests and ends include those of the command above.
  auto waiting =
      std::async(std::launch::async, [&] { return host.FetchAndWait(endless.Url(), {}); });
  endless.WaitForRequests(2);
  host.network->RequestStop();
  EXPECT_EQ(waiting.get().result, 7);
  endless.WaitForEnds(2);
}

// Two kinds of requests run here: one without a completion that has to go on to the end of the
// test, and two that their receiver cancels from inside its own callback. A serial chosen by the
// host must not hit the first by chance.
TEST(UrlRequest, IsCancelledByItsReceiverAlone) {
  ScriptedServer endless(SendWithoutEnd);
  HttpHost host;
  // Atomic, because the network's thread counts while the test reads.
  std::atomic<int> pieces = 0;
  const auto other = zenmo::Make<zenmo::RequestOptions>();
  other->Copy({.on_data = [&](auto...) { ++pieces; }});
  host.network->NonblockingHttpRequest(endless.Url(), true, false, {}, {}, "", nullptr, -1,
                                       other.get(), 0, nullptr);
  WaitUntil([&] { return pieces > 0; });
  // As a host that numbers its commands itself, and they have ended.
  for (uint64_t serial = 1; serial <= 10; ++serial) host.network->CancelCommand(serial);

  const auto receiver = zenmo::Make<zenmo::RequestOptions>();
  // The key that comes with the data is what cancels the request. It works for Fetch as well as
  // for the call that waits, both of which end with 10.
  receiver->Copy({.on_data = [&](int32_t, const uint8_t*, int32_t, int32_t, uint64_t key) {
    host.network->CancelCommand(key);
  }});
  EXPECT_EQ(host.Fetch(endless.Url(), {.receiver = receiver}).result, 10);
  EXPECT_EQ(host.FetchAndWait(endless.Url(), {.receiver = receiver}).result, 10);
  // Two of the three connections have ended. The pieces that still arrive after this show that the
  // first request is not among them.
  endless.WaitForEnds(2);
  const int until_now = pieces;
  WaitUntil([&] { return pieces > until_now + 10; });
}

TEST(UrlRequest, CountsAsASocketWhileItConnects) {
  // A listener whose queue is full lets callers wait.
  const test::ReservedPort port;
  const base::ScopedFD listener = TcpConnection::Listen(port.number());
  // With a queue length of 0 Linux still takes one connection, the one made next. As nobody
  // accepts it, a later caller gets no answer and goes on connecting.
  listen(listener.get(), 0);
  const auto first = TcpConnection::Connect(port.number());
  pollfd queued{listener.get(), POLLIN, 0};
  // Waits until the first connection is in the queue, as otherwise the host's request could take
  // its place.
  ASSERT_EQ(poll(&queued, 1, 60'000), 1);

  HttpHost host;
  host.network->NonblockingHttpGet("http://127.0.0.1:" + std::to_string(port.number()), {}, -1,
                                   nullptr);
  // The request can't have got past connecting, so the one socket counted is still on its way.
  WaitUntil([&] { return host.network->GetHttpSocketCount() == 1; });
  host.network->Stop();
  EXPECT_EQ(host.network->GetHttpSocketCount(), 0);
}

TEST(UrlRequest, WithoutACompletionTellsItsObserverOfAFailure) {
  ScriptedServer server(HttpAnswer(404, ""));
  std::promise<std::string> heard;
  std::string where;
  const auto options = zenmo::Make<zenmo::RequestOptions>();
  // The URL has to be reported before the failure: on_request_failed reads what on_failed_url
  // stored, and its promise then releases the test.
  options->Copy({.on_request_failed =
                     [&](int32_t error, int32_t status) {
                       heard.set_value(where + base::StringPrintf(" %d %d", error, status));
                     },
                 .on_failed_url = [&](const std::string& url, const std::string& address,
                                      int32_t) { where = url + " " + address; }});
  HttpHost host;
  host.network->NonblockingHttpRequest(server.Url(), true, false, {}, {}, "", nullptr, -1,
                                       options.get(), 0, nullptr);
  EXPECT_EQ(heard.get_future().get(), server.Url() + " 127.0.0.1 8 404");
}

TEST(UrlRequest, ManyAtOnceEachGetTheirOwnAnswer) {
  const test::Nginx nginx({.directives = "location / { return 200 $uri; }"});
  HttpHost host;
  // The promises keep the answers that come early, so the loop below can wait in the order of the
  // requests, whatever the order of the answers. A mix-up would show as the wrong number in a
  // body.
  std::vector<HttpCompleted> all(200);
  for (size_t i = 0; i < all.size(); ++i) {
    host.network->NonblockingHttpGet(nginx.Url("/" + std::to_string(i)), {}, -1, all[i].callback());
  }
  for (size_t i = 0; i < all.size(); ++i) EXPECT_EQ(all[i].Wait().body, "/" + std::to_string(i));
}

}  // namespace
}  // namespace nettrans_testing
