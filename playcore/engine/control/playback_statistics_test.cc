/*
 * Feeds made-up times and positions to objects of its own, not to the shared instance, and checks
 * the sums.
 */
#include "playcore/engine/control/playback_statistics.h"

#include <gtest/gtest.h>

namespace playcore {
namespace {

TEST(PlaybackStatistics, CountsWaitsOfMoreThanASecond) {
  PlaybackStatistics statistics;
  auto at = [](int64_t ms) { return base::TimeTicks() + base::TimeDelta::FromMilliseconds(ms); };
  statistics.StartStallTimer(at(1000));
  statistics.StartStallTimer(at(2000));  // the wait goes on
  statistics.StopStallTimer(at(2500));
  statistics.StartStallTimer(at(3000));
  // 800 ms is under the limit and adds nothing; the stop at 9000 has no wait to end.
  statistics.StopStallTimer(at(3800));
  statistics.StopStallTimer(at(9000));
  EXPECT_EQ(statistics.stalls().count, 1);
  EXPECT_EQ(statistics.stalls().milliseconds, 1500);
  EXPECT_EQ(statistics.stalls().units, 800'000);
}

TEST(PlaybackStatistics, AddsUpWhatWasPlayedWithoutJumps) {
  PlaybackStatistics statistics;
  // Only 10 to 10.5 and 14 to 14.5 count, 0.5 seconds each.
  for (double position : {10.0, 10.5, 14.0, 14.5, 3.0}) statistics.AddPlayedTime(position);
  EXPECT_DOUBLE_EQ(statistics.played_seconds(), 1.0);
}

}  // namespace
}  // namespace playcore
