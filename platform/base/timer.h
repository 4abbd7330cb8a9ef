// Calls a function once, or again and again, on the loop that started it.
#pragma once

#include <memory>

#include "platform/base/task_runner.h"

namespace base {

// Belongs to one loop's thread. Stop is legal inside the callback; destroying
// the timer stops it. It may start again.
class Timer {
 public:
  Timer() = default;
  Timer(const Timer&) = delete;
  Timer& operator=(const Timer&) = delete;
  ~Timer() { Stop(); }

  // The first call comes after one interval.
  void Start(const tracked_objects::Location& from_here, TimeDelta interval, Closure task);
  // One call; the timer has stopped by then.
  void StartOnce(const tracked_objects::Location& from_here, TimeDelta delay, Closure task);
  // The next call of a running timer comes a whole interval from now. It posts
  // nothing, and so costs no more than a look at the clock.
  void Reset();
  void Stop() { run_.reset(); }
  bool IsRunning() const { return run_ != nullptr; }

 private:
  struct Run;
  static void Post(const std::shared_ptr<Run>& run, TimeDelta delay);
  static void OnDue(const std::weak_ptr<Run>& weak);
  std::shared_ptr<Run> run_;
};

}  // namespace base
