#include <gmock/gmock.h>

#include "peerhost/testing/call_log.h"
#include "peerhost/testing/scripted_nettrans/silent_network.h"
#include "peerhost/testing/test_session.h"

namespace transfer {
namespace {

struct Network : zenmo_network::SilentNetwork {
  bool SetConfig(const zenmo_network::NetworkConfig&) override {
    log.Add("config");
    return true;
  }
  void SetHttpObserver(IHttpQualityObserver*) override { log.Add("observer"); }
  bool IsStartTimeMarked() override { return marked; }
  void MarkStartTime() override {
    log.Add("mark");
    marked = true;
  }
  bool Start() override {
    log.Add("start");
    return true;
  }

  CallLog log;
  bool marked = false;
};

TEST(StartCommands, EveryStartObservesTheStackThatItHasSelected) {
  const auto network = zenmo::Make<Network>();
  TestSession session({network});
  ExpectExchanges(session.host(), network->log,
                  {
                      {CC::kInitialise, "{}", {"config", "observer", "mark", "start"}},
                      {CC::kInitialise, "{}", {"config", "observer", "start"}},
                  });
}

}  // namespace
}  // namespace transfer
