#include "platform/base/waitable_event.h"

#include <algorithm>
#include <chrono>

namespace base {

void WaitableEvent::Signal() {
  std::lock_guard hold(mutex_);
  signaled_ = true;
  // Under the lock: a waiter may destroy the event as soon as it has woken.
  if (manual_reset_) {
    changed_.notify_all();
  } else {
    changed_.notify_one();
  }
}

void WaitableEvent::Reset() {
  std::lock_guard hold(mutex_);
  signaled_ = false;
}

void WaitableEvent::Wait() {
  std::unique_lock hold(mutex_);
  changed_.wait(hold, [this] { return signaled_; });
  if (!manual_reset_) signaled_ = false;
}

bool WaitableEvent::TimedWait(TimeDelta limit) {
  // The clock counts nanoseconds: more than this it can't add up.
  limit = std::min(limit, TimeDelta::FromDays(36'500));
  std::unique_lock hold(mutex_);
  if (!signaled_ && limit > TimeDelta()) {
    changed_.wait_until(
        hold, std::chrono::steady_clock::now() + std::chrono::microseconds(limit.InMicroseconds()),
        [this] { return signaled_; });
  }
  if (!signaled_) return false;
  if (!manual_reset_) signaled_ = false;
  return true;
}

}  // namespace base
