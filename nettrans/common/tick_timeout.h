// A time limit that is looked at now and then.
#pragma once

#include "platform/base/time.h"

namespace zenmo_network::detail {

// One that was never started never expires.
class TickTimeout {
 public:
  void Start(base::TimeDelta limit) {
    start_ = base::TimeTicks::Now();
    limit_ = limit;
  }
  bool IsStarted() const { return !start_.is_null(); }
  bool IsExpired() const { return IsStarted() && base::TimeTicks::Now() - start_ > limit_; }

 private:
  base::TimeTicks start_;
  base::TimeDelta limit_;
};

}  // namespace zenmo_network::detail
