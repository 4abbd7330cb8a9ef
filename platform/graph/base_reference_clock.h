// The system's time as a reference clock.
#pragma once

#include <map>
#include <mutex>

#include "common/unknown.h"
#include "platform/base/thread.h"
#include "platform/graph/interfaces.h"

namespace base_classes_port {

// Any thread may call it. The first advice starts a thread that serves them
// all.
class BaseReferenceClock : public zenmo::Implements<IReferenceClock> {
 public:
  BaseReferenceClock(const char* name, IUnknown* outer, HRESULT* result);
  ~BaseReferenceClock() override;

  HRESULT GetTime(REFERENCE_TIME* out) override;
  HRESULT AdviseTime(REFERENCE_TIME base, REFERENCE_TIME stream, base::WaitableEvent* event,
                     intptr_t* cookie) override;
  HRESULT Unadvise(intptr_t cookie) override;

 private:
  void Serve(intptr_t cookie);

  std::mutex mutex_;
  std::map<intptr_t, base::WaitableEvent*> advices_;
  intptr_t last_cookie_ = 0;
  base::Thread thread_{"ReferenceClock"};
};

}  // namespace base_classes_port
