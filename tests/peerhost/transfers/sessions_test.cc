// Sessions that come and go beside each other, with the handler in this process.
#include "peerhost/p2p_test/p2p_download_hub.h"
#include "peerhost/service/session_list.h"
#include "peerhost/service/transfer_notices.h"
#include "peerhost/testing/call_log.h"
#include "peerhost/testing/scripted_nettrans/silent_p2p.h"
#include "peerhost/testing/scripted_nettrans/silent_uploader.h"
#include "peerhost/testing/test_session.h"
#include "tests/peerhost/transfers/transfer_tests.h"

namespace transfer {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct P2P : zenmo_p2p::SilentP2P {
  void SetObserver(IP2PObserver* observer) override { log.Add("observer", observer != nullptr); }
  void StopAllTasks() override { log.Add("stop"); }
  int32_t FindTaskByHash(const Hash& hash) override {
    log.Add("find", base::HexEncode(&hash, sizeof(hash)));
    return kNoTask;
  }
  CallLog log;
};

struct Uploader : zenmo_p2p::SilentUploader {
  void ResetTimeStat() override { log.Add("reset"); }
  CallLog log;
};

TEST(Sessions, ShareTheOneObserverUntilTheLastOneLeaves) {
  const auto p2p = zenmo::Make<P2P>();
  const NetworkCore core{.p2p = p2p};
  SessionList none;
  TransferNotices notices(&core, &none, /*loop=*/nullptr);  // the core tells nothing
  const ServiceObjects service{.subscribe_to_tasks = [&] { return notices.SubscribeToTasks(); }};
  std::optional<TestSession> sessions[2];
  for (auto& session : sessions) session.emplace(core, service).host().Rest();
  EXPECT_THAT(p2p->log.Take(), ElementsAre("observer 1"));
  sessions[0].reset();
  EXPECT_THAT(p2p->log.Take(), ElementsAre("stop"));
  sessions[1].reset();
  EXPECT_THAT(p2p->log.Take(), ElementsAre("observer 0", "stop"));
}

TEST(Sessions, ThatNobodyOpenedStopNoTaskAndClearNoCounter) {
  const auto p2p = zenmo::Make<P2P>();
  const auto uploader = zenmo::Make<Uploader>();
  TestSession({}).Run([&] {
    TransferSession session({.p2p = p2p, .uploader = uploader}, {}, nullptr);
    session.OpenChannel("unopened");
    session.Stop();
  });
  EXPECT_THAT(p2p->log.Take(), IsEmpty());
  EXPECT_THAT(uploader->log.Take(), IsEmpty());
}

TEST(Sessions, FillAShortHashOnlyForStatistics) {
  const auto p2p = zenmo::Make<P2P>();
  TestSession session({.p2p = p2p});
  constexpr char kShort[] = R"({"hash":"AQID"})";
  const std::string find = "find 01020300000000000000000000000000";
  ExpectExchanges(session.host(), p2p->log,
                  {{TC{100}, kShort, {find}},
                   {TC{101}, kShort, {find}},
                   {TC{102}, kShort, {find}},
                   {TC::kNextPlaying, kShort, {}}});
}

TEST(Sessions, ConfigureTheHubAndTellWhenThereIsNone) {
  auto hub = std::make_shared<p2p_test::P2PDownloadHub>();
  TestSession session({}, {.p2p_test_hub = hub});
  TestHost& host = session.host();
  host.Send(TC::kTransferConfig, R"({"channelID":70000,"isNetbar":true})");
  host.Send(kP2PTestControl);
  EXPECT_THAT(host.Rest(), IsEmpty());
  EXPECT_EQ(hub->channel_id(), 4464);
  EXPECT_TRUE(hub->is_netbar());

  hub.reset();
  host.Send(kP2PTestControl, R"({"commandID":1})");
  host.Send(kP2PTestControl);
  EXPECT_EQ(host.Await(kP2PTestControl).text, R"({"isp_speed":[]})");
  EXPECT_THAT(host.Rest(), IsEmpty());
}

}  // namespace
}  // namespace transfer
