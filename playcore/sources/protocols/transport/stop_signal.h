// Ends every wait of a download from another thread.
#pragma once

#include <atomic>

#include "platform/base/files.h"
#include "platform/base/time.h"

namespace playcore {

// Closing a socket wakes nobody who waits for it, so all waits go through here.
// Any thread.
class StopSignal {
 public:
  StopSignal();

  // False when the system gave no descriptor: waits then end only by their deadline.
  bool is_valid() const { return event_.is_valid(); }

  // For good.
  void Raise();
  bool is_raised() const { return raised_; }

  // True when the descriptor is ready for poll's `events`, or has failed. False at the
  // deadline, and once the signal is raised.
  bool WaitFor(int descriptor, short events, base::TimeTicks deadline) const;

 private:
  const base::ScopedFD event_;
  std::atomic<bool> raised_{false};
};

}  // namespace playcore
