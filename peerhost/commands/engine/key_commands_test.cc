#include <gmock/gmock.h>

#include "peerhost/testing/call_log.h"
#include "peerhost/testing/scripted_nettrans/silent_key_manager.h"
#include "peerhost/testing/test_session.h"

namespace transfer {
namespace {

using Key = std::vector<uint8_t>;

struct Keys : zenmo_p2p::SilentKeyManager {
  KeyRecord GetKeys() override {
    log.Add("current");
    return {current_id++, {0x0C}};
  }
  Key GetKey(int32_t id) override {
    log.Add("key", id);
    return id == 7 ? Key{0xAB, 0x01} : Key();
  }

  CallLog log;
  int32_t current_id = -1;
};

TEST(KeyCommands, AnswerWithWhatIsAtHand) {
  const auto keys = zenmo::Make<Keys>();
  TestSession session({.keys = keys});
  ExpectExchanges(session.host(), keys->log,
                  {
                      {TC::kQueryKey,
                       R"({"keyid":7})",
                       {"key 7"},
                       {R"({"alloc":false,"key":"AB01","keyid":7,"succeeded":1,"type":94})"}},
                      {TC::kQueryKey, R"({"keyid":8})", {"key 8"}},
                      // The current key has the ids -1, 0 and 1 in turn.
                      {TC::kQueryKey, "{}", {"current"}},
                      {TC::kQueryKey, R"({"keyid":-3})", {"current"}},
                      {TC::kQueryKey,
                       R"({"keyid":0})",
                       {"current"},
                       {R"({"alloc":true,"key":"0C","keyid":1,"succeeded":1,"type":94})"}},
                  });
}

TEST(KeyCommands, TellEveryFailureButNoEmptySuccess) {
  TestSession session({});
  session.Tell(&KeyCommands::SendKeyInfo, 7, true, Key(), false);
  session.Tell(&KeyCommands::SendKeyInfo, -1, false, Key(), true);
  EXPECT_THAT(
      session.host().Rest(),
      testing::ElementsAre(R"({"alloc":true,"key":"","keyid":-1,"succeeded":0,"type":94})"));
}

}  // namespace
}  // namespace transfer
