/*
 * Turns a thread's processor time into rests, in a cycle: one tick takes a baseline, later ones
 * wait until 50 ms of work have gathered, then a rest is returned and the next tick takes a new
 * baseline. Without a time limit the percentage and the longest rest decide; with one, Budget caps
 * the rest by the pace so far. Tick counts a rest before it calls Budget, which divides by that
 * count.
 */
#include "playcore/engine/throttle/rest_planner.h"

#include <algorithm>
#include <utility>

namespace playcore {
namespace {

constexpr int64_t kShortestWorkMs = 50;
constexpr int64_t kLongestRestMs = 1000;
constexpr int64_t kBudgetPercent = 85;  // leaves a margin before the deadline

}  // namespace

int64_t RestPlanner::Tick(int64_t now_ms, int64_t cpu_time,
                          const std::function<int64_t()>& progress) {
  if (std::exchange(rebaseline_, false)) {
    cpu_at_sample_ = cpu_time;
    if (window_start_ms_ == 0) window_start_ms_ = now_ms;
    return 0;
  }
  const int64_t limit = time_limit_ms;
  const int64_t remaining = window_start_ms_ + limit - now_ms;
  if (limit > 0 && remaining < 0) return 0;
  const int64_t used = (cpu_time - cpu_at_sample_) / 10'000;
  if (used < kShortestWorkMs) return 0;

  ++rest_count_;
  rebaseline_ = true;
  const int percent = max_cpu_percent;
  // At 25 %, 60 ms of work give 75 * 60 / 25 = 180 ms.
  int64_t rest = std::min((100 - percent) * used / percent, kLongestRestMs);
  if (limit > 0) {
    const int64_t budget = Budget(remaining, progress());
    if (budget < rest + used) rest = budget > used ? budget - used : 0;
    // Goes half the way from the last rest: 180 after 90 gives 135. The shift rounds down, so 0
    // after 61 gives 31.
    rest -= (rest - last_rest_ms_) >> 1;
  }
  last_rest_ms_ = rest;
  return rest;
}

int64_t RestPlanner::Budget(int64_t remaining_ms, int64_t progress) {
  // Keeps progress + 1 below from overflowing.
  progress = std::min(progress, INT64_MAX - 1);
  const int64_t per_rest = progress / rest_count_;
  // Unless the host sets another total just now.
  int64_t total = total_work;
  // A failed exchange reloads `total`, so a larger one set meanwhile ends the loop and stays.
  while (total <= progress && !total_work.compare_exchange_weak(total, progress + 1)) {
  }
  // The host's counts may fill all 64 bits.
  const __int128 work_left = std::max<__int128>(__int128{total} - progress, 1);
  const __int128 budget = __int128{remaining_ms} * per_rest / work_left * kBudgetPercent / 100;
  return std::clamp<__int128>(budget, 0, INT64_MAX);
}

}  // namespace playcore
