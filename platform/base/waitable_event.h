// A flag that threads wait for.
#pragma once

#include <condition_variable>
#include <mutex>

#include "platform/base/time.h"

namespace base {

// With automatic reset a signal frees one waiter and is gone; without a waiter
// it is kept for the next.
class WaitableEvent {
 public:
  WaitableEvent(bool manual_reset, bool initially_signaled)
      : manual_reset_(manual_reset), signaled_(initially_signaled) {}

  void Signal();
  void Reset();
  // A look that takes the signal as a wait would.
  bool IsSignaled() { return TimedWait(TimeDelta()); }
  void Wait();
  // False when the time ran out first.
  bool TimedWait(TimeDelta limit);

 private:
  // Under the lock: true when the caller may go on, and the signal is then taken.
  bool Take();

  const bool manual_reset_;
  std::mutex mutex_;
  std::condition_variable changed_;
  bool signaled_;
  int waiters_ = 0;
  int released_ = 0;  // of the waiters: signals that are theirs, though they still sleep
};

}  // namespace base
