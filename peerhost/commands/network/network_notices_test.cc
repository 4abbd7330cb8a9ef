#include <gmock/gmock.h>

#include "peerhost/testing/call_log.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "peerhost/testing/test_session.h"

namespace transfer {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Network : zenmo_network::SilentNetwork {
  bool Start() override { return true; }
  void SetHttpResultCallback(zenmo_network::TryCountsCallback callback) override {
    try_counts = std::move(callback);
    ++registrations;
  }
  void SetHttpObserver(IHttpQualityObserver* observer) override { http_observer = observer; }
  void StartNatCheck(uint32_t ip, uint16_t port, INatCheckObserver* observer) override {
    log.Add("check", ip, port, observer == nat_observer.get() ? "again" : "new");
    nat_observer = observer;
    observer->OnNatType(zenmo_network::NT_SYMM);
  }

  CallLog log;
  // These belong to "listener".
  int registrations = 0;
  zenmo_network::TryCountsCallback try_counts;
  scoped_refptr<IHttpQualityObserver> http_observer;
  scoped_refptr<INatCheckObserver> nat_observer;
};

TEST(NetworkNotices, NatChecksShareOneObserver) {
  const auto network = zenmo::Make<Network>();
  TestSession session({network});
  const std::string found = R"({"nat_type":7,"type":130})";
  ExpectExchanges(
      session.host(), network->log,
      {
          {TC::kStartNatCheck,
           R"({"check_server_ip":"127.0.0.1","check_server_port":8})",
           {"check 16777343 8 new"},
           {found}},
          {TC::kStartNatCheck, R"({"check_server_ip":"localhost"})", {"check 0 0 again"}, {found}},
          {TC::kStartNatCheck,
           R"({"check_server_ip":"255.255.255.255"})",
           {"check 0 0 again"},
           {found}},
      });
}

TEST(NetworkNotices, PassEachValueToItsKey) {
  const auto network = zenmo::Make<Network>();
  TestSession session({network});
  session.host().Send(CC::kInitialise);
  session.host().Rest();
  session.Tell(&NetworkNotices::NotifyUploadBandwidth, 1000);
  session.Tell(&NetworkNotices::NotifyDownloadBandwidth, -1);
  session.Run([&] {
    using Quality = zenmo_network::NetQualityStatData;
    network->try_counts(true, {0, 4});
    network->http_observer->OnRequestQuality({"host", 1, Quality::kResponseStalled, "detail", -5,
                                              "address", 1700000000123, Quality::kHttps});
  });
  EXPECT_THAT(
      session.host().Rest(),
      ElementsAre(
          R"({"type":116,"uploadBandwidth":1000})", R"({"downloadBandwidth":-1,"type":116})",
          R"({"commandRetry":[{"retryCount":0},{"retryCount":4}],"result":1,"type":124})",
          R"({"acttime":"1700000000123","delay":"-5","domain":"host","fs":5,"para":"detail",)"
          R"("protocol":2,"serid":0,"serip":"address","state":1,"type":128})"));
}

TEST(NetworkNotices, OnlyASessionThatAHostOpensRegistersAndItsCallbackOutlivesIt) {
  const auto network = zenmo::Make<Network>();
  TestSession working({network});
  working.host().Rest();
  working.Run([&] {
    TransferSession unopened({network}, {}, nullptr);
    unopened.OpenChannel("unopened");
    unopened.Stop();
    EXPECT_EQ(network->registrations, 1);
  });
  TestSession({network}).host().Rest();
  network->try_counts(true, {});
  EXPECT_THAT(working.host().Rest(), IsEmpty());
}

}  // namespace
}  // namespace transfer
