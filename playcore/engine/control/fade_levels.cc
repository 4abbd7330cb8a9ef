/*
 * Finds the next volume of a fade from the current one alone, so that no state is kept between
 * steps. It looks up the current volume in a rising table of levels and moves up or down by as
 * many as the interval asks for.
 */
#include "playcore/engine/control/fade_levels.h"

#include <algorithm>
#include <array>

#include "playcore/common/volume_conversion.h"

namespace playcore {
namespace {

constexpr int kShortestStep = 40;
constexpr int kFullLevel = 10;

std::array<LONG, kFullLevel + 1> MakeLevels() {
  std::array<LONG, kFullLevel + 1> levels;
  for (int i = 0; i <= kFullLevel; ++i) levels[i] = LinearToDirectShowVolume(1000 * i);
  return levels;
}

}  // namespace

LONG NextFadeLevel(LONG current, LONG target, int* interval) {
  static const auto kFadeLevels = MakeLevels();
  int count = 1;
  if (*interval < kShortestStep) {
    if (*interval <= 3) return target;
    // Rounded down: 39 ms moves 1 level at a time, 10 ms moves 4 and 5 ms moves 8.
    count = kShortestStep / *interval;
    *interval = kShortestStep;
  }
  const auto* full = kFadeLevels.begin() + kFullLevel;
  const int at =
      static_cast<int>(std::lower_bound(kFadeLevels.begin(), full, current) - kFadeLevels.begin());
  // A current volume between two levels counts as the upper one: -700 counts as -602, so the next
  // step down is -796. The comparison with kFullLevel comes first and keeps the index inside the
  // table.
  if (target > current) {
    return at + count >= kFullLevel ? target : std::min(kFadeLevels[at + count], target);
  }
  // The last step down leaves out the lowest level.
  return at - count <= 1 ? target : std::max(kFadeLevels[at - count], target);
}

}  // namespace playcore
