/*
 * Runs the planner through a table of ticks with made-up clock, processor time and progress, so no
 * thread really rests. Each case has a planner of its own, and its ticks build on one another,
 * because baseline, rest count and last rest carry over.
 */
#include "playcore/engine/throttle/rest_planner.h"

#include <gtest/gtest.h>

#include <vector>

namespace playcore {
namespace {

TEST(RestPlanner, ComputesRests) {
  struct Tick {
    // `cpu_ms` is the total so far, not the work since the last tick: in the first case 200 is a
    // baseline, and 250 after it means 50 ms of work.
    int64_t time_ms, cpu_ms, progress, rest_ms;
  };
  // All have had their first tick at time 0.
  const struct {
    const char* what;
    int percent;
    // A `limit_ms` of 0 or -1 means none, and `total` then plays no part.
    int64_t limit_ms, total;
    std::vector<Tick> ticks;
  } cases[] = {
      {"a measurement goes on until 50 ms, and begins anew after a rest",
       25,
       -1,
       1,
       {{30, 49, 0, 0}, {60, 60, 0, 180}, {90, 200, 0, 0}, {120, 250, 0, 150}}},
      {"a second at most", 1, 0, 1, {{60, 60, 0, 1000}}},
      {"no limit at all", 100, -1, 1, {{60, 60, 0, 0}}},
      {"a clock that fails", 25, -1, 1, {{60, -500, 0, 0}}},
      {"ample time: halfway from the last rest",
       25,
       100'000,
       100,
       {{60, 60, 50, 90}, {90, 60, 0, 0}, {300, 120, 60, 135}}},
      // 1940 * 10 / 90 = 215, of which 85 % are 182; less 60 are 122.
      {"short of time", 25, 2000, 100, {{60, 60, 10, 61}}},
      {"too late: the rest shrinks, and the half rounds up",
       25,
       2000,
       100,
       {{60, 60, 10, 61}, {90, 60, 0, 0}, {1900, 120, 11, 31}}},
      {"no progress", 25, 2000, 100, {{60, 60, 0, 0}}},
      {"more progress than work", 25, 2000, 1, {{60, 60, 5, 90}}},
      {"counts of 64 bits", 25, UINT32_MAX, INT64_MAX, {{60, 60, INT64_MAX, 90}}},
      {"up to the deadline, not after it",
       25,
       60,
       1,
       {{60, 60, 5, 0}, {61, 60, 0, 0}, {5000, 5000, 9, 0}}},
  };
  // Beyond 32 bits, and not 0, which the planner takes for a window that hasn't begun.
  constexpr int64_t kUptime = int64_t{1} << 32;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    RestPlanner planner;
    planner.max_cpu_percent = c.percent;
    planner.time_limit_ms = c.limit_ms;
    planner.total_work = c.total;
    // Takes the baseline and returns before progress is asked for, so a null function will do.
    EXPECT_EQ(planner.Tick(kUptime, 0, nullptr), 0);
    for (const Tick& tick : c.ticks) {
      const auto progress = [&] { return tick.progress; };
      EXPECT_EQ(planner.Tick(kUptime + tick.time_ms, tick.cpu_ms * 10'000, progress), tick.rest_ms)
          << "at " << tick.time_ms;
    }
  }
}

}  // namespace
}  // namespace playcore
