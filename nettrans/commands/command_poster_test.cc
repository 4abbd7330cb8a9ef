#include "nettrans/commands/command_poster.h"

#include <gtest/gtest.h>

#include "nettrans/diagnostics/command_log.h"
#include "nettrans/testing/command_server.h"

namespace zenmo_network::detail {
namespace {

using nettrans_testing::Bytes;
using nettrans_testing::CommandServer;

TEST(CommandPoster, RepliesInTheFrameOfTheRequest) {
  CommandServer peer;
  UdpClient udp(nullptr);
  ASSERT_TRUE(udp.Start(0));
  Servers servers;
  ProxyRoute proxies;
  CommandPlanner planner(&servers, &proxies);
  proxies.Choose({kHttpProxy});  // a reply goes by UDP even so
  SerialSource serials;
  HttpClient http(nullptr);
  CommandLog log;
  CommandPoster poster(&udp, &http, &planner, &serials, &log);
  RecvPackage request;
  request.socket = peer.address();
  size_t arrived = 0;
  for (uint8_t kind : {kCrc16Frame, kFragment, kCrc32Frame}) {
    request.protocolVer = kind;
    EXPECT_TRUE(poster.Reply(request, Bytes{1, 2}));
    EXPECT_EQ(peer.WaitForRequests(++arrived).back().message.protocolVer, kind);
  }
  request.protocolVer = kLegacyFrame;
  EXPECT_TRUE(poster.Reply(request, Bytes{1, 2}));
  EXPECT_EQ(peer.WaitForRequests(++arrived).back().message.protocolVer, kCrc32Frame);
  request.httpVerb = 1;
  EXPECT_FALSE(poster.Reply(request, Bytes{1, 2}));
}

}  // namespace
}  // namespace zenmo_network::detail
