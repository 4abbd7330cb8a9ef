// Decides when a braked thread rests, and for how long.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>

namespace playcore {

class RestPlanner {
 public:
  // Any thread may set these.
  std::atomic<int> max_cpu_percent{25};    // 1 to 100
  std::atomic<int64_t> time_limit_ms{-1};  // from the first tick; 0 or less for none
  std::atomic<int64_t> total_work{1};

  // One tick, on one thread: the milliseconds to rest now, 0 for none. `cpu_time` is all
  // that the thread has used, in 100 ns. `progress` is asked only under a time limit.
  int64_t Tick(int64_t now_ms, int64_t cpu_time, const std::function<int64_t()>& progress);

 private:
  // What one turn of work and rest may take, if all is to be done in the time left.
  int64_t Budget(int64_t remaining_ms, int64_t progress);

  bool rebaseline_ = true;  // the next tick begins a measurement
  int64_t window_start_ms_ = 0;
  int64_t cpu_at_sample_ = 0;
  int64_t rest_count_ = 0;
  int64_t last_rest_ms_ = 0;
};

}  // namespace playcore
