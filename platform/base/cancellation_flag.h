// Ends one run of work: everything that was queued under the flag finds it
// cancelled and does nothing. From any thread.
#pragma once

#include <atomic>

#include "platform/base/ref_counted.h"

namespace base {

class CancellationFlag : public RefCountedThreadSafe<CancellationFlag> {
 public:
  void Cancel() { cancelled_ = true; }
  bool is_cancelled() const { return cancelled_; }

 private:
  friend class RefCountedThreadSafe<CancellationFlag>;
  ~CancellationFlag() = default;

  std::atomic<bool> cancelled_{false};
};

}  // namespace base
