// Numbered commands over HTTP, directly and through proxies.
#include <gmock/gmock.h>

#include "nettrans/testing/socks5_proxy.h"
#include "tests/nettrans/own_http/http_host.h"
#include "tests/support/servers/tinyproxy.h"

namespace nettrans_testing {
namespace {

using testing::ElementsAre;
using zenmo_network::TProxy;

const HttpOutcome kAnswered = {0, 0, kCommandPayload};
const uint32_t kLoopback = zenmo::StringToSockAddr("127.0.0.1");

TProxy HttpProxyAt(uint16_t port, const wchar_t* password = L"secret") {
  return {zenmo_network::kHttpProxy, L"127.0.0.1", port, L"name", password, L""};
}

TEST(HttpCommand, FollowsTwoDatagramsThatGotNoAnswer) {
  CommandServer silent;
  ScriptedServer server(HttpAnswer(200, kCheckedFrame));
  HttpHost host(CommandServerAt(silent.port(), server.port()));
  const base::TimeTicks begun = base::TimeTicks::Now();
  EXPECT_EQ(host.SendCommand(), kAnswered);
  EXPECT_GE((base::TimeTicks::Now() - begun).InSeconds(), 6);
  EXPECT_EQ(silent.WaitForRequests(2).size(), 2u);
  const HttpRequest request = server.WaitForRequests(1)[0];
  EXPECT_EQ(request.method + " " + request.target, "POST /");
  EXPECT_EQ(request.body, kScrambledFrame);
}

TEST(HttpCommand, GoesIntoTheQueryOfAGet) {
  ScriptedServer server(HttpAnswer(200, kCheckedFrame));
  HttpHost host(CommandServerAt(0, server.port()));
  HttpCompleted completed;
  const auto send = [&](int32_t command) {
    return host.network->NonblockingHttpByCommand(0, command, true, 7, kCommandPayload.data(), 5,
                                                  -1, completed.command_callback());
  };
  EXPECT_EQ(send(44), NetworkError::kNoServer);
  EXPECT_EQ(send(3), NetworkError::kOk);
  EXPECT_EQ(completed.Wait(), kAnswered);
  const HttpRequest request = server.WaitForRequests(1)[0];
  EXPECT_EQ(request.target, "/?content=010005000000CEDE70B9D4CFD1D3D1");
  EXPECT_EQ(request.Header("Host"), "127.0.0.1:" + std::to_string(server.port()));
}

TEST(HttpCommand, ToAHostAndPortTriesItsServersAndTakesAPlainAnswer) {
  const test::ReservedPort dead;
  ScriptedServer server(HttpAnswer(200, "plain"));
  HttpHost host(ServersForHost({dead.number(), server.port()}));
  HttpCompleted completed;
  host.network->NonblockingHttpWithHostPort(dead.number(), false, false, 7, "ab", 2, -1,
                                            "127.0.0.9", completed.command_callback());
  EXPECT_EQ(completed.Wait(), (HttpOutcome{0, 0, "plain"}));
}

TEST(HttpCommand, PassesThroughAProxyWithItsLoginAsUrlsDo) {
  const test::Tinyproxy proxy("name", "secret");
  ScriptedServer server([](const HttpRequest& request, TcpConnection& client) {
    client.Send(HttpAnswer(200, request.body == kScrambledFrame ? kCheckedFrame : "page"));
    return ScriptedServer::kClose;
  });
  HttpHost host(CommandServerAt(0, server.port()), HttpProxyAt(proxy.port()));
  EXPECT_EQ(host.SendCommand(), kAnswered);
  EXPECT_EQ(host.Get(server.Url("/a?b")), (HttpOutcome{0, 200, "page"}));
  EXPECT_THAT(proxy.WaitForRequests(2), ElementsAre("POST " + server.Url() + " HTTP/1.1",
                                                    "GET " + server.Url("/a?b") + " HTTP/1.1"));
}

TEST(HttpCommand, PassesThroughTheSystemsProxy) {
  const test::Tinyproxy proxy;
  ScriptedServer server(HttpAnswer(200, kCheckedFrame));
  setenv("http_proxy", ("http://127.0.0.1:" + std::to_string(proxy.port())).c_str(), 1);
  setenv("ZENMO_LOGIN_HOST", ("127.0.0.1:" + std::to_string(server.port())).c_str(), 1);
  {
    const TProxy system{zenmo_network::kSystemProxy, L"", 0, L"", L"", L""};
    HttpHost host(CommandServerAt(0, server.port()), system);
    EXPECT_EQ(host.SendCommand(), kAnswered);
    EXPECT_EQ(host.network->TestProxy(system, 60'000), 1);
    EXPECT_EQ(proxy.WaitForRequests(2).size(), 2u);
  }
  unsetenv("http_proxy");
}

TEST(HttpCommand, NeverTakesASocks5ProxyForAnHttpOne) {
  Socks5Proxy proxy({});
  ScriptedServer server(HttpAnswer(200, "page"));
  HttpHost host({},
                {zenmo_network::kSocks5Proxy, L"127.0.0.1", proxy.address().port, L"", L"", L""});
  EXPECT_EQ(host.Get(server.Url()), (HttpOutcome{0, 200, "page"}));
}

TEST(HttpCommand, TestsAProxyByAnAnswerThroughIt) {
  const test::Tinyproxy proxy("name", "secret");
  ScriptedServer silent(ScriptedServer::StaySilent);
  ScriptedServer login(HttpAnswer(200, std::string(1000, 'a')));
  setenv("ZENMO_LOGIN_HOST", "", 1);
  EXPECT_EQ(HttpHost().network->TestProxy(HttpProxyAt(proxy.port()), 60'000), -1);

  setenv("ZENMO_LOGIN_HOST", ("127.0.0.1:" + std::to_string(login.port())).c_str(), 1);
  HttpHost host;
  EXPECT_EQ(host.network->TestProxy(HttpProxyAt(proxy.port()), 60'000), 1);
  EXPECT_EQ(host.network->TestProxy(HttpProxyAt(proxy.port(), L"wrong"), 60'000), -1);
  EXPECT_EQ(host.network->TestProxy(HttpProxyAt(test::ReservedPort().number()), 60'000), -1);
  EXPECT_EQ(host.network->TestProxy(HttpProxyAt(silent.port()), 200), -1);
  EXPECT_EQ(host.network->TestProxy(HttpProxyAt(silent.port()), 0), -1);
  EXPECT_EQ(login.connections(), 1);
}

TEST(HttpCommand, ThatNobodyWaitsForIsAnsweredToTheReceivers) {
  ScriptedServer server(HttpAnswer(200, kCheckedFrame));
  HttpHost host(CommandServerAt(0, server.port()));
  HttpCompleted completed;
  zenmo_network::HttpCompletion heard = completed.callback();
  host.network->AddReceiver(
      0x1A,
      [](void* heard, const zenmo_network::RecvPackage& message) {
        (*static_cast<zenmo_network::HttpCompletion*>(heard))({}, 0, message.data(),
                                                              message.length());
      },
      &heard);
  // Its third attempt is the one by HTTP.
  host.network->SendCommandWithSerial(0, 3, kCommandPayload.data(), 5, 7, -1, 2);
  EXPECT_EQ(completed.Wait(), kAnswered);
  host.network->Stop();
}

TEST(HttpCommand, IsPostedDirectlyOrThroughTheProxyNamed) {
  ScriptedServer server(HttpAnswer(200, ""));
  const test::Tinyproxy proxy("name", "secret");
  HttpHost host(CommandServerAt(0, server.port()));
  const char* const data = kCommandPayload.data();
  int32_t used;
  EXPECT_TRUE(host.network->PostToServerAuto(0, 3, data, 5, 3));
  EXPECT_TRUE(host.network->PostToServer(0, 3, data, 5, 1, 4, &used));
  const TProxy record = HttpProxyAt(proxy.port());
  EXPECT_TRUE(
      host.network->Post(0x71000001, kLoopback, server.port(), 7, data, 5, 0, &record, false));
  EXPECT_FALSE(host.network->Post(0x71000001, kLoopback, 0, 7, data, 5, 0, nullptr, false));
  for (const HttpRequest& request : server.WaitForRequests(3)) {
    EXPECT_EQ(request.body, kScrambledFrame);
  }
  EXPECT_EQ(proxy.WaitForRequests(1).size(), 1u);
}

}  // namespace
}  // namespace nettrans_testing
