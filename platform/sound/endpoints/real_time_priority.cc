#include "platform/sound/endpoints/real_time_priority.h"

namespace sound {
namespace {

// Above all ordinary threads, below sound servers and the kernel's interrupt threads.
constexpr int kPriority = 5;

}  // namespace

RealTimePriority::RealTimePriority() : policy_before_(sched_getscheduler(0)) {
  sched_param raised{};
  raised.sched_priority = kPriority;
  granted_ = policy_before_ >= 0 && sched_getparam(0, &before_) == 0 &&
             sched_setscheduler(0, SCHED_RR, &raised) == 0;
}

RealTimePriority::~RealTimePriority() {
  if (granted_) sched_setscheduler(0, policy_before_, &before_);
}

}  // namespace sound
