/*
 * Checks the numbers, order and values of the messages that a reporter posts to a real window. The
 * fixture begins an open, the tests send events with its cookie or a newer one, and Take empties
 * the window's queue for the comparison.
 */
#include "playcore/engine/players/window_reporter.h"

#include <gtest/gtest.h>

#include <tuple>

#include "platform/shared/testing/test_window.h"

namespace playcore {
namespace {

using Posted = std::vector<std::tuple<UINT, WPARAM, LPARAM>>;

class WindowReporterTest : public testing::Test {
 protected:
  Posted Take() {
    Posted posted;
    // The range is wider than the player's messages, so strays show up too. The call doesn't wait;
    // it needn't, as the reporter posts before it returns.
    for (MSG m; PeekMessageW(&m, window_.handle(), 0x2000, 0x3000, PM_REMOVE);) {
      posted.emplace_back(m.message, m.wParam, m.lParam);
    }
    return posted;
  }

  // The order of these three matters: the reporter needs the window's handle, and the open needs
  // the reporter.
  test::TestWindow window_;
  WindowReporter reporter_{window_.handle()};
  const intptr_t open_ = reporter_.BeginOpen();
};

TEST_F(WindowReporterTest, TurnsEventsIntoMessages) {
  reporter_.OnState(open_, PlaybackState::kPaused);
  // A stop makes two messages, the position and then the state, so seven events give eight
  // messages.
  reporter_.OnState(open_, PlaybackState::kStopped);
  reporter_.OnNotification(open_, PlaybackNotification::kBufferingPercent, 37);
  reporter_.OnState(open_, PlaybackState::kBufferingDone);
  reporter_.OnNotification(open_, PlaybackNotification::kDuration, INT64_MAX);
  // Both halves of -1 must arrive as 32 bits, without the sign spreading through a wider
  // parameter.
  reporter_.OnNotification(open_, PlaybackNotification::kPosition, -1);
  reporter_.OnNotification(open_, PlaybackNotification::kSystemVolume, 80);
  EXPECT_EQ(Take(), (Posted{{0x2410, 3, 0},
                            {0x2413, 0, 0},
                            {0x2410, 2, 0},
                            {0x2412, 37, 0},
                            {0x2412, 100, 0},
                            {0x2419, 0xFFFFFFFF, 0x7FFFFFFF},
                            {0x2413, 0xFFFFFFFF, 0xFFFFFFFF},
                            {0x241A, 80, 0}}));
}

TEST_F(WindowReporterTest, TellsOfAMissingDeviceInPlaceOfTheGeneralError) {
  // The first type posts nothing, the second posts 9, and the third is dropped because it has the
  // same open as the second.
  for (int type : {kUnrecognizedMedia, kNoAudioDevice, kGeneralError}) {
    reporter_.OnMediaError(open_, type, 0, 0);
  }
  EXPECT_EQ(Take(), (Posted{{0x2410, 9, 0}}));
  // A new open has a new number, so its general error is told.
  reporter_.OnMediaError(reporter_.BeginOpen(), kGeneralError, 0, 0);
  EXPECT_EQ(Take(), (Posted{{0x2410, 6, 0}}));
}

TEST_F(WindowReporterTest, AnOpenDropsWhatWaitsAndAnyPlayersOpenSilencesIt) {
  // The two outer numbers lie just outside the discarded range and the two inner ones are its
  // ends, so only the outer ones may remain.
  for (UINT number : {0x240F, 0x2410, 0x2500, 0x2501}) PostMessageW(window_.handle(), number, 0, 0);
  const intptr_t open = reporter_.BeginOpen();
  WindowReporter(nullptr).BeginOpen();
  EXPECT_FALSE(reporter_.OnState(open, PlaybackState::kOpened));
  EXPECT_FALSE(reporter_.OnNotification(open, PlaybackNotification::kPosition, 1));
  reporter_.OnMediaError(open, kGeneralError, 0, 0);
  EXPECT_EQ(Take(), (Posted{{0x240F, 0, 0}, {0x2501, 0, 0}}));
}

}  // namespace
}  // namespace playcore
