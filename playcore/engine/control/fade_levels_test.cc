/*
 * Runs whole fades by feeding each result back in as the current volume, and compares the levels
 * passed on the way with the expected ones.
 */
#include "playcore/engine/control/fade_levels.h"

#include <gmock/gmock.h>

#include <vector>

namespace playcore {
namespace {

using testing::ElementsAre;

std::vector<LONG> Fade(LONG from, LONG to, int interval) {
  std::vector<LONG> levels;
  while (from != to) {
    // A fresh copy for each step, as NextFadeLevel overwrites the interval: passed on, 10 would be
    // 40 in the second step and no level would be skipped.
    int delay = interval;
    from = NextFadeLevel(from, to, &delay);
    levels.push_back(from);
    EXPECT_EQ(delay, interval <= 3 ? interval : std::max(interval, 40));
  }
  return levels;
}

TEST(FadeLevels, GoInTenthsOfTheAmplitude) {
  EXPECT_THAT(Fade(kSilence, 0, 60),
              ElementsAre(-2000, -1398, -1046, -796, -602, -444, -310, -194, -92, 0));
  EXPECT_THAT(Fade(0, kSilence, 60),
              ElementsAre(-92, -194, -310, -444, -602, -796, -1046, -1398, kSilence));
  // The level after -796 is -602, beyond the target, so the step is cut to -700.
  EXPECT_THAT(Fade(kSilence, -700, 60), ElementsAre(-2000, -1398, -1046, -796, -700));
  EXPECT_THAT(Fade(-700, kSilence, 60), ElementsAre(-796, -1046, -1398, kSilence));
}

TEST(FadeLevels, SkipLevelsWhenTheyAreShort) {
  EXPECT_THAT(Fade(kSilence, 0, 39), testing::SizeIs(10));
  // Four levels at a time: from 0 to the 4th, the 8th, and then past the 10th, which gives the
  // target.
  EXPECT_THAT(Fade(kSilence, 0, 10), ElementsAre(-796, -194, 0));
  EXPECT_THAT(Fade(0, kSilence, 10), ElementsAre(-444, -1398, kSilence));
  EXPECT_THAT(Fade(kSilence, 0, 5), ElementsAre(-194, 0));
  EXPECT_THAT(Fade(0, kSilence, 3), ElementsAre(kSilence));
}

}  // namespace
}  // namespace playcore
