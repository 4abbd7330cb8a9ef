// Servers and proxies given by names whose first address is silent, or that take their time.
#include <netinet/in.h>
#include <sys/socket.h>

#include <thread>

#include "nettrans/testing/socks5_proxy.h"
#include "tests/nettrans/proxies/three_stacks.h"
#include "tests/support/virtual_network.h"

namespace nettrans_testing {
namespace {

using namespace std::string_literals;
using test::FileOverlay;
using zenmo_network::TProxy;

// Domain plans are kept under this service, so a list entry here can give a site an address that
// no name server knows.
constexpr int32_t kUrlService = zenmo_network::detail::kDomainPriorityService;
const HttpOutcome kPage = {0, 200, "page"};

// Where "two.test" has two addresses: first that of a machine that is switched off behind its
// firewall, then this one's.
struct SilentFirstAddress {
  SilentFirstAddress() {
    machine.AddRules(
        "table ip firewall { chain in { type filter hook input priority 0; "
        "ip daddr 127.0.0.2 drop; }; "
        "chain out { type nat hook output priority -100; ip daddr 127.0.0.3 dnat to 127.0.0.1; "
        "}; }");
  }

  // The order of the members matters: the machine belongs to the network, the visit enters the
  // machine, and the constructor's body adds the rules once all of them stand. They are torn down
  // in reverse.
  test::VirtualNetwork network;
  const test::VirtualHost& machine = network.AddHost();
  const test::VirtualHost::Visit visit = machine.Enter();
  const FileOverlay names{"/etc/hosts", "127.0.0.2 two.test\n127.0.0.3 two.test\n"};
};

TEST(HostNames, LeadToTheNextAddressWhenTheFirstIsSilent) {
  SKIP_WITHOUT_NAMESPACES();
  const SilentFirstAddress two_addresses;
  ScriptedServer server(HttpAnswer(200, "page"));
  const std::string url = "http://two.test:" + std::to_string(server.port()) + "/";

  // One server plays both parts, as it gives the same page to whatever request arrives. The first
  // round has no proxy and looks up the site's name, the second looks up the proxy's.
  for (const TProxy& proxy : {TProxy(), {zenmo_network::kHttpProxy, L"two.test", server.port()}}) {
    SCOPED_TRACE(proxy.host.empty() ? "of the server" : "of the proxy");
    HttpHost host({}, proxy);
    // All three are started before the first wait, so each stack meets the silent address by
    // itself and not after another has found the way.
    HttpCompleted own = StartGet(host, "own client", url, 2000);
    HttpCompleted pool = StartGet(host, "pool", url);
    HttpCompleted url_requests = StartGet(host, "URL requests", url);
    EXPECT_EQ(pool.Wait(), kPage);
    EXPECT_EQ(url_requests.Wait(), kPage);
    own.Wait();  // it may fail once
    // The first request may spend its whole 2000 ms on the silent address. This one has the same
    // limit and must succeed, so the client has to go on to the second address by now.
    EXPECT_EQ(StartGet(host, "own client", url, 2000).Wait(), kPage);
  }
}

TEST(HostNames, LeadToTheNextSocks5ProxyWhenTheFirstIsSilent) {
  SKIP_WITHOUT_NAMESPACES();
  const SilentFirstAddress two_addresses;
  CommandServer server([](const CommandServer::Request& request) { return request.payload; });
  const Socks5Proxy proxy({});
  HttpHost host(CommandServerAt(server.port(), 0),
                {zenmo_network::kSocks5Proxy, L"two.test", proxy.address().port});
  // Each round sends one more command, since those sent before the proxy is reached may be lost.
  // Only what the proxy has relayed counts, not the replies.
  WaitUntil([&] {
    host.SendCommand();
    return proxy.relayed() > 0;
  });
}

// Takes its time, and never answers for "silent.test". The names of proxies have the address
// 127.0.0.3, all others none.
class SlowNameServer {
 public:
  SlowNameServer() {
    const sockaddr_in address = zenmo::ToSockaddrIn({zenmo::StringToSockAddr("127.0.0.1"), 53});
    if (bind(socket_.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0) {
      throw std::runtime_error("no name server");
    }
  }
  // The shutdown wakes the blocked recvfrom, which then returns no data and ends the loop. The
  // join comes before the socket is closed, so the thread never reads from a closed descriptor.
  ~SlowNameServer() {
    shutdown(socket_.get(), SHUT_RDWR);
    thread_.join();
  }

  void WaitForSilence() {
    WaitUntil([this] { return silent_.load(); });
  }

 private:
  // One thread serves one query after another, so queries that arrive together wait half a second
  // each in turn. A silent one costs no time.
  void Serve() {
    char packet[512];
    sockaddr client;
    socklen_t size = sizeof(client);
    ssize_t length;
    while ((length = recvfrom(socket_.get(), packet, 400, 0, &client, &size)) > 0) {
      std::string answer(packet, length);
      if (answer.find("silent") != answer.npos) {
        silent_ = true;
        continue;
      }
      std::this_thread::sleep_for(std::chrono::milliseconds(500));
      if (answer.find("proxy") != answer.npos) {
        // The first two bytes, the query's id, stay, because the resolver matches replies by it.
        // The suffix s keeps the zero bytes, at which a plain C string would end.
        answer.replace(2, 10, "\x81\x80\0\x01\0\x01\0\0\0\0"s);
        answer += "\xC0\x0C\0\x01\0\x01\0\0\0\0\0\x04\x7F\0\0\x03"s;
      } else {
        // A reply without an address ends the look-up at once, unlike silence, which leaves the
        // resolver waiting.
        answer.replace(2, 10, "\x81\x83\0\x01\0\0\0\0\0\0"s);
      }
      sendto(socket_.get(), answer.data(), answer.size(), 0, &client, size);
    }
  }

  const base::ScopedFD socket_{socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)};
  std::atomic<bool> silent_{false};
  // Declared last, so that the socket and the flag exist before the thread uses them.
  std::thread thread_{[this] { Serve(); }};
};

TEST(HostNames, OfAProxyHoldUpWhatWouldGoPastIt) {
  SKIP_WITHOUT_NAMESPACES();
  test::VirtualNetwork network;
  const auto visit = network.AddHost().Enter();
  const FileOverlay resolver("/etc/resolv.conf", "nameserver 127.0.0.1\n");
  SlowNameServer name_server;
  ScriptedServer proxy(HttpAnswer(200, "page"), "127.0.0.3");
  // The two servers differ in their bodies, so the body of a reply tells which way the request
  // went.
  ScriptedServer server(HttpAnswer(200, "past the proxy"));

  // No name server knows the site itself: the lists lead to it.
  ServiceLists lists = OneService(kUrlService, {});
  lists[kUrlService].domainPlans["song.test"] = {{{"127.0.0.1", "song.test", 0, server.port(), 0}}};
  NetworkHost host("own_http", lists);
  const auto get = [&](int32_t limit_ms = -1) {
    HttpCompleted completed;
    host.network->NonblockingHttpGet("http://song.test/", {}, limit_ms, completed.callback());
    return completed.Wait();
  };
  // The look-up of this name takes at least half a second, and the first request follows right
  // after the start. It must wait for the address instead of going straight to the site.
  host.network->SetProxy({zenmo_network::kHttpProxy, L"proxy.test", proxy.port()});
  host.Start();
  EXPECT_EQ(get(), kPage) << "after the start";
  host.network->SetProxy({zenmo_network::kHttpProxy, L"other-proxy.test", proxy.port()});
  EXPECT_EQ(get(), kPage) << "after another choice";
  host.WaitForFirstUpdate();  // then the lists are in force
  host.network->SetProxy({zenmo_network::kHttpProxy, L"unknown.test", proxy.port()});
  EXPECT_EQ(get().body, "past the proxy") << "that has no address";
  // The next proxy is chosen only when the query for this one has arrived, so its look-up is
  // certainly pending. It must not use up the 3000 ms of the last request.
  host.network->SetProxy({zenmo_network::kHttpProxy, L"silent.test", proxy.port()});
  name_server.WaitForSilence();
  host.network->SetProxy({zenmo_network::kHttpProxy, L"third-proxy.test", proxy.port()});
  EXPECT_EQ(get(3000), kPage) << "while another one is still looked up";
}

TEST(HostNames, LeadToAProxyAgainSoonAfterABreakOfTheNetwork) {
  SKIP_WITHOUT_NAMESPACES();
  test::VirtualNetwork network;
  const test::VirtualHost& machine = network.AddHost();
  const auto visit = machine.Enter();
  const FileOverlay resolver("/etc/resolv.conf", "nameserver 127.0.0.1\n");
  SlowNameServer name_server;
  ScriptedServer proxy(HttpAnswer(200, "page"), "127.0.0.3");
  HttpHost host({}, {zenmo_network::kHttpProxy, L"proxy.test", proxy.port()});
  // The name server has no address for song.test and no list names it, so the page can only come
  // through the proxy.
  const auto passes_proxy = [&] { return Get(host, "own client", "http://song.test/") == kPage; };
  EXPECT_TRUE(passes_proxy());

  // Rejecting makes both the look-ups and the connections to the proxy fail fast during the
  // outage.
  machine.AddRules(
      "table ip outage { chain out { type filter hook output priority 0; udp dport 53 reject; "
      "ip daddr 127.0.0.3 reject; }; }");
  EXPECT_FALSE(passes_proxy());
  machine.Run("nft delete table ip outage");
  const base::TimeTicks back = base::TimeTicks::Now();
  WaitUntil(passes_proxy);
  EXPECT_LT((base::TimeTicks::Now() - back).InSeconds(), 9);
}

}  // namespace
}  // namespace nettrans_testing
