// The system's time as a reference clock.
#pragma once

#include <map>
#include <mutex>

#include "common/unknown.h"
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
};

}  // namespace base_classes_port
