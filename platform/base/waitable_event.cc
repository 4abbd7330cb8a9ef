#include "platform/base/waitable_event.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace base {

void WaitableEvent::Signal() {
  std::lock_guard hold(mutex_);
  if (!manual_reset_ && released_ < waiters_) {
    ++released_;
  } else {
    signaled_ = true;
  }
  // Under the lock: a waiter may destroy the event as soon as it has woken.
  changed_.notify_all();
}

void WaitableEvent::Reset() {
  std::lock_guard hold(mutex_);
  signaled_ = false;
}

bool WaitableEvent::Take() {
  if (released_ > 0) {
    --released_;
    return true;
  }
  return manual_reset_ ? signaled_ : std::exchange(signaled_, false);
}

void WaitableEvent::Wait() {
  std::unique_lock hold(mutex_);
  ++waiters_;
  changed_.wait(hold, [this] { return Take(); });
  --waiters_;
}

bool WaitableEvent::TimedWait(TimeDelta limit) {
  // The clock counts nanoseconds: more than this it can't add up.
  limit = std::min(limit, TimeDelta::FromDays(36'500));
  std::unique_lock hold(mutex_);
  // A mere look takes nothing from those who wait.
  if (limit <= TimeDelta()) return manual_reset_ ? signaled_ : std::exchange(signaled_, false);
  ++waiters_;
  const bool taken = changed_.wait_until(
      hold, std::chrono::steady_clock::now() + std::chrono::microseconds(limit.InMicroseconds()),
      [this] { return Take(); });
  --waiters_;
  return taken;
}

}  // namespace base
