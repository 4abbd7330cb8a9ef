/*
 * Checks announcing, the bounded history and the one-time registration. Reporter and registry are
 * shared by the whole process, so errors and ids from other tests may already be there. The tests
 * therefore count from the end of the history, or fill it completely, and compare ids only with
 * each other.
 */
#include "playcore/common/media_error_reporter.h"

#include <gmock/gmock.h>

#include <thread>

#include "platform/base/strings.h"

namespace playcore {
namespace {

using testing::ElementsAre;

TEST(MediaErrorReporter, TellsAllListenersWhatIsAnnounced) {
  ErrorModule module("Test module", {{0, {3, kNoAudioDevice, "no device"}},
                                     {1, {3, ErrorCodeRegistry::kNotAnnounced, "quiet"}}});
  std::vector<std::string> heard;
  auto listen = [&heard](const char* who) {
    return [&heard, who](intptr_t cookie, int event, uint32_t value1, int value2) {
      heard.push_back(base::StringPrintf("%s: %zx %d %x %d", who, cookie, event, value1, value2));
    };
  };
  MediaErrorReporter* reporter = MediaErrorReporter::GetInstance();
  auto first = reporter->Connect(listen("first"));
  auto second = reporter->Connect(listen("second"));

  // Wider than 32 bits, so a cookie cut to an int on its way would show.
  constexpr intptr_t kWideCookie = 0x123456789ABC;
  module.Report(kWideCookie, 0, 0x80004005, -2);
  module.Report(kWideCookie, 1);  // recorded, not announced
  module.Report(kWideCookie, 2);  // in no table
  second.Disconnect();
  module.Report(1, 0);

  EXPECT_THAT(heard, ElementsAre("first: 123456789abc 9 80004005 -2",
                                 "second: 123456789abc 9 80004005 -2", "first: 1 9 0 0"));
  auto errors = reporter->recent_errors();
  ASSERT_GE(errors.size(), 4u);
  // The four reports end the list as codes 0, 1, 2, 0, so the third from the end is the quiet one:
  // recorded although no listener heard it.
  EXPECT_EQ(errors[errors.size() - 3].code & 0xFFFFF, 1);
  EXPECT_THAT(errors.back().time_stamp, testing::MatchesRegex("[0-9]{8}T[0-9]{6}"));
}

TEST(MediaErrorReporter, KeepsTheLast500) {
  ErrorModule module("Many errors", {});
  // Codes 0 to 500 are 501 errors. The last one pushes out code 0, along with whatever earlier
  // tests had left before it.
  for (int i = 0; i <= 500; ++i) module.Report(0, i);
  auto errors = MediaErrorReporter::GetInstance()->recent_errors();
  ASSERT_EQ(errors.size(), 500u);
  EXPECT_EQ(errors.front().code & 0xFFFFF, 1);
}

TEST(ErrorModule, RegistersOnceFromTwoThreads) {
  ErrorCodeRegistry* registry = ErrorCodeRegistry::GetInstance();
  ErrorModule module("Hurried", {{5, {3, 7, ""}}});
  std::thread other([&module] { module.Report(0, 5); });
  module.Report(0, 5);
  other.join();
  // Whichever thread reported last, both errors carry the same id.
  int id = MediaErrorReporter::GetInstance()->recent_errors().back().code >> 20;
  EXPECT_EQ(registry->GetEventType(ErrorCodeRegistry::FullCode(id, 5)), 7);
  // Two reports have used up one id, so the next module gets the one right after it.
  EXPECT_EQ(registry->RegisterModule("Next", {}), id + 1);
}

}  // namespace
}  // namespace playcore
