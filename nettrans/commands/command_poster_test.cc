#include "nettrans/commands/command_poster.h"

#include <gtest/gtest.h>

#include "nettrans/diagnostics/command_log.h"
#include "nettrans/testing/command_server.h"
#include "tests/support/servers/scripted_server.h"

namespace zenmo_network::detail {
namespace {

using nettrans_testing::Bytes;
using nettrans_testing::CommandServer;

class CommandPosterTest : public testing::Test {
 protected:
  Servers servers_;
  ProxyRoute proxies_;
  CommandPlanner planner_{&servers_, &proxies_};
  SerialSource serials_;
  UdpClient udp_{nullptr};
  HttpClient http_{[](const RecvPackage&) {}};
  CommandLog log_;
  CommandPoster poster_{&udp_, &http_, &planner_, &serials_, &log_};
};

TEST_F(CommandPosterTest, RepliesInTheFrameOfTheRequest) {
  CommandServer peer;
  ASSERT_TRUE(udp_.Start(0));
  proxies_.Choose({kHttpProxy});  // a reply goes by UDP even so
  RecvPackage request;
  request.socket = peer.address();
  size_t arrived = 0;
  for (uint8_t kind : {kCrc16Frame, kFragment, kCrc32Frame}) {
    request.protocolVer = kind;
    EXPECT_TRUE(poster_.Reply(request, Bytes{1, 2}));
    EXPECT_EQ(peer.WaitForRequests(++arrived).back().message.protocolVer, kind);
  }
  request.protocolVer = kLegacyFrame;
  EXPECT_TRUE(poster_.Reply(request, Bytes{1, 2}));
  EXPECT_EQ(peer.WaitForRequests(++arrived).back().message.protocolVer, kCrc32Frame);
  request.httpVerb = 1;
  EXPECT_FALSE(poster_.Reply(request, Bytes{1, 2}));
}

TEST_F(CommandPosterTest, GoesDirectlyWhileTheProxysNameIsLookedUp) {
  test::ScriptedServer server(test::HttpAnswer(200, ""));
  ASSERT_TRUE(http_.Start({.main_port = 0, .policy_port = 0}));
  proxies_.Choose({kHttpProxy, L"proxy.test", 80});
  const zenmo::SocketAddress address{zenmo::StringToSockAddr("127.0.0.1"), server.port()};
  EXPECT_TRUE(poster_.Post(kByHttp | kFramedCommand, address, Bytes{1, 2}, false));
  server.WaitForRequests(1);
}

}  // namespace
}  // namespace zenmo_network::detail
