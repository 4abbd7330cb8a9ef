// Real-time scheduling for a thread that feeds a sound device.
#pragma once

#include <sched.h>

namespace sound {

// For the calling thread, while the object lives. Without the right to it (RLIMIT_RTPRIO,
// which the group "audio" usually has) the thread runs as it is.
class RealTimePriority {
 public:
  RealTimePriority();
  RealTimePriority(const RealTimePriority&) = delete;
  RealTimePriority& operator=(const RealTimePriority&) = delete;
  ~RealTimePriority();

 private:
  const int policy_before_;
  sched_param before_{};
  bool granted_ = false;
};

}  // namespace sound
