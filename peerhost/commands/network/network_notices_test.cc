#include <gmock/gmock.h>

#include <atomic>

#include "peerhost/testing/call_log.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "peerhost/testing/test_session.h"

namespace transfer {
namespace {

using testing::ElementsAre;

struct Network : zenmo_network::SilentNetwork {
  bool IsStarted() override { return started; }
  void StartNatCheck(uint32_t ip, uint16_t port, INatCheckObserver*) override {
    log.Add("check", ip, port);
  }

  CallLog log;
  std::atomic<bool> started{true};
};

TEST(NetworkNotices, EachNatCheckHasOneResult) {
  const auto network = zenmo::Make<Network>();
  TestSession session({network});
  ExpectExchanges(
      session.host(), network->log,
      {
          {TC::kStartNatCheck,
           R"({"check_server_ip":"127.0.0.1","check_server_port":8})",
           {"check 16777343 8"}},
          {TC::kStartNatCheck, R"({"check_server_ip":"localhost"})", {"check 0 0"}},
          {TC::kStartNatCheck, R"({"check_server_ip":"255.255.255.255"})", {"check 0 0"}},
      });
  const std::string found = R"({"nat_type":7,"type":130})";
  for (int i = 0; i < 2; ++i) session.Tell(&NetworkNotices::OnNatTypeFound, zenmo_network::NT_SYMM);
  EXPECT_THAT(session.host().Rest(), ElementsAre(found, found, found));

  network->started = false;
  ExpectExchanges(session.host(), network->log,
                  {{TC::kStartNatCheck, "{}", {}, {R"({"nat_type":3,"type":130})"}}});
}

TEST(NetworkNotices, PassEachValueToItsKey) {
  TestSession session({});
  session.Tell(&NetworkNotices::NotifyUploadBandwidth, 1000);
  session.Tell(&NetworkNotices::NotifyDownloadBandwidth, -1);
  session.Tell(&NetworkNotices::SendCommandRetryCounts, true, std::vector{0, 4});
  using Quality = zenmo_network::NetQualityStatData;
  session.Tell(&NetworkNotices::SendHttpRequestReport,
               Quality{"host", 1, Quality::kResponseStalled, "detail", -5, "address", 1700000000123,
                       Quality::kHttps});
  EXPECT_THAT(
      session.host().Rest(),
      ElementsAre(
          R"({"type":116,"uploadBandwidth":1000})", R"({"downloadBandwidth":-1,"type":116})",
          R"({"commandRetry":[{"retryCount":0},{"retryCount":4}],"result":1,"type":124})",
          R"({"acttime":"1700000000123","delay":"-5","domain":"host","fs":5,"para":"detail",)"
          R"("protocol":2,"serid":0,"serip":"address","state":1,"type":128})"));
}

}  // namespace
}  // namespace transfer
