#include "platform/graph/base_reference_clock.h"

#include <algorithm>

namespace base_classes_port {

BaseReferenceClock::BaseReferenceClock(const char*, IUnknown* outer, HRESULT*)
    : ImplementsOn(outer) {}

BaseReferenceClock::~BaseReferenceClock() { thread_.Stop(); }

HRESULT BaseReferenceClock::GetTime(REFERENCE_TIME* out) {
  if (!out) return E_POINTER;
  *out = (base::TimeTicks::Now() - base::TimeTicks()).InMicroseconds() * 10;
  return S_OK;
}

HRESULT BaseReferenceClock::AdviseTime(REFERENCE_TIME base, REFERENCE_TIME stream,
                                       base::WaitableEvent* event, intptr_t* cookie) {
  if (!event || !cookie) return E_POINTER;
  REFERENCE_TIME now = 0;
  GetTime(&now);
  std::lock_guard hold(mutex_);
  if (!thread_.IsRunning() && !thread_.Start()) return E_FAIL;
  *cookie = ++last_cookie_;
  advices_[*cookie] = event;
  // Rounded up: the clock has reached the time when the event comes.
  const auto delay = base::TimeDelta::FromMicroseconds((base + stream - now + 9) / 10);
  thread_.message_loop()->PostDelayedTask(
      {"BaseReferenceClock::AdviseTime"}, [this, served = *cookie] { Serve(served); },
      std::max(delay, base::TimeDelta()));
  return S_OK;
}

HRESULT BaseReferenceClock::Unadvise(intptr_t cookie) {
  std::lock_guard hold(mutex_);
  return advices_.erase(cookie) ? S_OK : S_FALSE;
}

void BaseReferenceClock::Serve(intptr_t cookie) {
  std::lock_guard hold(mutex_);
  auto advice = advices_.find(cookie);
  if (advice == advices_.end()) return;
  advice->second->Signal();
  advices_.erase(advice);
}

}  // namespace base_classes_port
