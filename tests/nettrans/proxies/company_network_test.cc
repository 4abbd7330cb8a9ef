// The core where only a proxy leads to the servers: an HTTP proxy that tunnels to HTTPS
// alone, or a SOCKS5 proxy that relays datagrams.
#include <gmock/gmock.h>

#include "nettrans/testing/configuration_server.h"
#include "nettrans/testing/socks5_proxy.h"
#include "platform/base/strings.h"
#include "tests/nettrans/proxies/three_stacks.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/servers/tinyproxy.h"
#include "tests/support/stay_off_the_network.h"

namespace nettrans_testing {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
using zenmo_network::TProxy;

// The default password is the one that the tests give to their proxies; another one makes the
// login fail.
TProxy HttpProxyAt(uint16_t port, const wchar_t* password = L"secret") {
  return {zenmo_network::kHttpProxy, L"127.0.0.1", port, L"name", password};
}
TProxy Socks5At(uint16_t port) { return {zenmo_network::kSocks5Proxy, L"127.0.0.1", port}; }

class CompanyNetwork : public testing::Test {
 protected:
  // Runs after a failed assertion as well, so the variables that a test has set don't reach the
  // next one.
  void TearDown() override {
    test::StayOffTheNetwork();
    unsetenv("ZENMO_CA_BUNDLE");
  }

  // Answers a command, and anything else with a page.
  ScriptedServer server_{[](const HttpRequest& request, TcpConnection& client) {
    // A command by HTTP is a POST whose body is the frame, which tells it from a request for a
    // page.
    client.Send(HttpAnswer(200, request.body == kScrambledFrame ? kCheckedFrame : "page"));
    return ScriptedServer::kClose;
  }};
  CommandServer udp_server_{[](const CommandServer::Request& request) { return request.payload; }};
  const HttpOutcome page_ = {0, 200, "page"};
};

TEST_F(CompanyNetwork, AProxyForTheWebIsEnoughForEverything) {
  const test::CertificateAuthority authority;
  const test::Nginx secure({.certificate = authority.Issue("127.0.0.1")});
  secure.Put("a", "secret");
  const test::Tinyproxy proxy("name", "secret", secure.port());
  // Offers the command server by HTTP alone, since an HTTP proxy carries no datagrams.
  ConfigurationServer lists({.services = CommandServerAt(0, server_.port())});
  setenv("ZENMO_CONFIGURATION_HOST", lists.host().c_str(), 1);
  setenv("ZENMO_CA_BUNDLE", authority.bundle_path().c_str(), 1);

  // The host gets no lists of its own, so it has to fetch them through the proxy first. That is
  // the first of the five requests below, before the command and one page for each stack.
  HttpHost host({}, HttpProxyAt(proxy.port()));
  EXPECT_EQ(host.SendCommand(), (HttpOutcome{0, 0, kCommandPayload}));
  for (const char* stack : kStacks) EXPECT_EQ(Get(host, stack, server_.Url("/a?b")), page_);
  // A proxy is asked for the whole URL, not just for the path.
  const std::string page = "GET " + server_.Url("/a?b") + " HTTP/1.1";
  EXPECT_THAT(proxy.WaitForRequests(5),
              ElementsAre("POST http://" + lists.host() + "/ HTTP/1.1",
                          "POST " + server_.Url() + " HTTP/1.1", page, page, page));

  // The own client is left out, as it doesn't do TLS.
  for (const char* stack : {"pool", "URL requests"}) {
    EXPECT_EQ(Get(host, stack, secure.Url("/a")), (HttpOutcome{0, 200, "secret"}));
  }
  const auto tunnels = proxy.WaitForRequests(7);
  // Skips the five requests from before; the two new ones are tunnels.
  EXPECT_THAT(std::vector(tunnels.begin() + 5, tunnels.end()), Each(StartsWith("CONNECT ")));

  host.network->SetProxy(HttpProxyAt(proxy.port(), L"wrong"));
  for (const char* stack : {"own client", "pool"}) {
    // The server could be reached directly from here, so this also shows that a refused login
    // doesn't make the stacks go around the proxy.
    EXPECT_NE(Get(host, stack, server_.Url()), page_) << stack;
  }
}

// A label of this length is refused before any name server is asked.
TEST_F(CompanyNetwork, LeavesNamesToTheProxy) {
  // A label in DNS has at most 63 characters. With 70 a lookup by the core would fail, so success
  // means that the name went to the proxy as it is.
  const std::string name = std::string(70, 'x') + ".invalid";
  ScriptedServer proxy([](const HttpRequest& request, TcpConnection& client) {
    // Sends the target back as the page, which shows the URL that the proxy was asked for.
    client.Send(HttpAnswer(200, request.body == kScrambledFrame ? kCheckedFrame : request.target));
    return ScriptedServer::kClose;
  });
  // Listed by its address, too: that would lose the name.
  ServiceLists lists = OneService(8, {{{name, "", 0, 81, 0}}});
  // Adds the second service next to the first, so that the plan below has an entry to go into.
  lists.merge(OneService(zenmo_network::detail::kDomainPriorityService, {}));
  lists[zenmo_network::detail::kDomainPriorityService].domainPlans[name] = {
      {{"127.0.0.2", name, 0, 80, 0}}};
  HttpHost host(lists, HttpProxyAt(proxy.port()));
  for (const char* stack : kStacks) {
    EXPECT_EQ(Get(host, stack, "http://" + name + "/a").body, "http://" + name + "/a") << stack;
  }
  EXPECT_EQ(host.SendCommand(), (HttpOutcome{0, 0, kCommandPayload}));
  // The three pages come first, so the command is the fourth request. It names the host with the
  // port 81 from the list.
  EXPECT_EQ(proxy.WaitForRequests(4)[3].target, "http://" + name + ":81/");
}

TEST_F(CompanyNetwork, OnlyTheProxyThatTheHostHasChosenIsUsed) {
  const test::Tinyproxy chosen("name", "secret");
  const test::Tinyproxy of_the_system;
  const Socks5Proxy socks({});
  setenv("http_proxy", ("127.0.0.1:" + std::to_string(of_the_system.port())).c_str(), 1);
  // The counts run on from case to case. Three pages and a command make 4 for the chosen proxy,
  // and they must stay at 4 once another one is set; the system's proxy likewise gets its 4 in its
  // own case and none after it.
  const struct {
    const char* what;
    TProxy proxy;
    size_t by_chosen;  // requests so far
    size_t by_system;
  } cases[] = {
      {"an HTTP proxy", HttpProxyAt(chosen.port()), 4, 0},
      {"SOCKS5 after it", Socks5At(socks.address().port), 4, 0},
      {"the system's", {zenmo_network::kSystemProxy}, 4, 4},
      {"none", {}, 4, 4},
  };
  HttpHost host(CommandServerAt(udp_server_.port(), server_.port()));
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.network->SetProxy(c.proxy);
    for (const char* stack : kStacks) EXPECT_EQ(Get(host, stack, server_.Url()), page_) << stack;
    EXPECT_EQ(host.SendCommand().body, kCommandPayload);
    // The wait returns once there are enough requests, and the size then shows whether there were
    // too many.
    EXPECT_EQ(chosen.WaitForRequests(c.by_chosen).size(), c.by_chosen);
    EXPECT_EQ(of_the_system.WaitForRequests(c.by_system).size(), c.by_system);
  }
}

TEST_F(CompanyNetwork, AllWorksBehindASocks5ProxyAndPassesItAgainOnceItHasRestarted) {
  ConfigurationServer lists({.services = CommandServerAt(udp_server_.port(), 0)});
  setenv("ZENMO_CONFIGURATION_HOST", lists.host().c_str(), 1);
  const auto send = [&](HttpHost& host) {
    char reply[10];
    int32_t length = 10;
    return host.network->SendCommandAndWait(0, 3, "abcde", 5, reply, &length, 20'000);
  };
  std::optional<Socks5Proxy> proxy(Socks5Proxy::Options{});
  const uint16_t port = proxy->address().port;
  HttpHost host({}, Socks5At(port));
  // A command that passes the proxy is relayed twice, once there and once back. One that goes
  // directly succeeds too but leaves the count alone, so the test repeats it until the proxy is in
  // use.
  const auto passes_proxy = [&] {
    const int before = proxy->relayed();
    EXPECT_EQ(send(host), NetworkError::kOk);
    return proxy->relayed() == before + 2;
  };
  WaitUntil(passes_proxy);

  // Ends the proxy while the host is still set to it; the command has to arrive without it.
  proxy.reset();
  EXPECT_EQ(send(host), NetworkError::kOk) << "without the proxy";
  // Takes the same port again, since the host still has the old address and isn't told of the
  // restart.
  proxy.emplace(Socks5Proxy::Options{.port = port});
  WaitUntil(passes_proxy);
  for (const char* stack : kStacks) EXPECT_EQ(Get(host, stack, server_.Url()), page_) << stack;
}

// Watches the time between the first and the second connection to a proxy that refuses.
TEST_F(CompanyNetwork, ASocks5ProxyThatRelaysNoDatagramsIsSeldomAskedAgain) {
  const Socks5Proxy proxy({.result = 7});
  HttpHost host(CommandServerAt(udp_server_.port(), 0), Socks5At(proxy.address().port));
  WaitUntil([&] { return proxy.connections() > 0; });
  const base::TimeTicks first = base::TimeTicks::Now();
  WaitUntil([&] { return proxy.connections() > 1; });
  // InSeconds() drops the fraction, so more than 5 means at least six seconds.
  EXPECT_GT((base::TimeTicks::Now() - first).InSeconds(), 5);
}

}  // namespace
}  // namespace nettrans_testing
