/*
 * Tells the time and signals events when the clock reaches the times asked for. AdviseTime stores
 * the event under a new cookie and posts a task to the serving thread, where Serve posts itself
 * again until the time has come. Unadvise only removes the entry, and the task still pending then
 * finds nothing and ends.
 */
#include "platform/graph/base_reference_clock.h"

#include <algorithm>

#include "platform/graph/system_time.h"

namespace base_classes_port {

base::TimeDelta SleepForClock(REFERENCE_TIME remaining) {
  // Ten units make a microsecond, and the 1 rounds up: 50'000 units give 5'001 microseconds. The
  // limits are 1 and 100 milliseconds.
  return base::TimeDelta::FromMicroseconds(std::clamp<int64_t>(remaining / 10 + 1, 1'000, 100'000));
}

BaseReferenceClock::BaseReferenceClock(const char*, IUnknown* outer, HRESULT*)
    : ImplementsOn(outer) {}

BaseReferenceClock::~BaseReferenceClock() { StopServing(); }

HRESULT BaseReferenceClock::GetTime(REFERENCE_TIME* out) {
  if (!out) return E_POINTER;
  *out = SystemTime();
  return S_OK;
}

HRESULT BaseReferenceClock::AdviseTime(REFERENCE_TIME base, REFERENCE_TIME stream,
                                       base::WaitableEvent* event, intptr_t* cookie) {
  if (!event || !cookie) return E_POINTER;
  std::lock_guard hold(mutex_);
  if (!thread_.IsRunning() && !thread_.Start()) return E_FAIL;
  *cookie = ++last_cookie_;
  advices_[*cookie] = event;
  thread_.message_loop()->PostTask(FROM_HERE,
                                   [=, this, served = *cookie] { Serve(served, base + stream); });
  return S_OK;
}

HRESULT BaseReferenceClock::Unadvise(intptr_t cookie) {
  std::lock_guard hold(mutex_);
  return advices_.erase(cookie) ? S_OK : S_FALSE;
}

void BaseReferenceClock::Serve(intptr_t cookie, REFERENCE_TIME time) {
  REFERENCE_TIME now = 0;
  GetTime(&now);
  std::lock_guard hold(mutex_);
  auto advice = advices_.find(cookie);
  if (advice == advices_.end()) return;
  if (now < time) {
    base::MessageLoop::current()->PostDelayedTask(
        FROM_HERE, [=, this] { Serve(cookie, time); }, SleepForClock(time - now));
    return;
  }
  // Signalled under the mutex, so once Unadvise has returned the event is no longer touched.
  advice->second->Signal();
  advices_.erase(advice);
}

}  // namespace base_classes_port
