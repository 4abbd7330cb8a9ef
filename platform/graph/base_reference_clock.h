// The system's time as a reference clock.
#pragma once

#include <map>
#include <mutex>

#include "common/unknown.h"
#include "platform/base/thread.h"
#include "platform/graph/interfaces.h"

namespace base_classes_port {

// How long to sleep before looking again at a clock that has `remaining` to go. It
// may stand still or leap meanwhile.
base::TimeDelta SleepForClock(REFERENCE_TIME remaining);

// Any thread may call it. The first advice starts a thread that serves them
// all. A derived clock may run at another pace, or stand still, by its own GetTime.
class BaseReferenceClock : public zenmo::Implements<IReferenceClock> {
 public:
  BaseReferenceClock(const char* name, IUnknown* outer, HRESULT* result);
  ~BaseReferenceClock() override;

  HRESULT GetTime(REFERENCE_TIME* out) override;
  HRESULT AdviseTime(REFERENCE_TIME base, REFERENCE_TIME stream, base::WaitableEvent* event,
                     intptr_t* cookie) override;
  HRESULT Unadvise(intptr_t cookie) override;

 protected:
  // That thread calls GetTime: a derived clock ends it first in its destructor.
  void StopServing() { thread_.Stop(); }

 private:
  // Signals the advice's event if the clock has reached `time`, or else looks again later.
  void Serve(intptr_t cookie, REFERENCE_TIME time);

  std::mutex mutex_;
  std::map<intptr_t, base::WaitableEvent*> advices_;
  intptr_t last_cookie_ = 0;
  base::Thread thread_{"ReferenceClock"};
};

}  // namespace base_classes_port
