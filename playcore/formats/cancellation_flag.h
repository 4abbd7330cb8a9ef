// Ends one run of a splitter: everything that was queued under the flag finds
// it cancelled and does nothing.
#pragma once

#include <atomic>

#include "platform/base/ref_counted.h"

namespace playcore {

class CancellationFlag : public base::RefCountedThreadSafe<CancellationFlag> {
 public:
  void Cancel() { cancelled_ = true; }
  bool is_cancelled() const { return cancelled_; }

 private:
  friend class base::RefCountedThreadSafe<CancellationFlag>;
  ~CancellationFlag() = default;

  std::atomic<bool> cancelled_{false};
};

}  // namespace playcore
