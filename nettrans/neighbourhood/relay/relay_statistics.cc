#include "nettrans/neighbourhood/relay/relay_statistics.h"

#include <utility>

namespace zenmo_network::detail {
namespace {

uint32_t Milliseconds(base::TimeDelta span) { return static_cast<uint32_t>(span.InMilliseconds()); }

}  // namespace

void RelayStatistics::Count(uint32_t IpRequestStats::*counter) {
  std::lock_guard hold(mutex_);
  ++(counters_.*counter);
}

void RelayStatistics::EnterState(State state) {
  std::lock_guard hold(mutex_);
  CloseState(base::TimeTicks::Now());
  state_ = state;
}

void RelayStatistics::LeaveObtaining() {
  std::lock_guard hold(mutex_);
  CloseState(base::TimeTicks::Now());
  if (state_ == kObtaining) state_ = kRegistering;
}

IpRequestStats RelayStatistics::Take() {
  std::lock_guard hold(mutex_);
  const base::TimeTicks now = base::TimeTicks::Now();
  CloseState(now);
  IpRequestStats stats = std::exchange(counters_, {});
  stats.liveTime = Milliseconds(now - created_);
  stats.requestWNetIPTime = Milliseconds(totals_[kObtaining]);
  stats.registerTime = Milliseconds(totals_[kRegistering]);
  stats.keepAliveTime = Milliseconds(totals_[kConnected]);
  return stats;
}

void RelayStatistics::CloseState(base::TimeTicks now) {
  totals_[state_] += now - std::exchange(state_since_, now);
}

}  // namespace zenmo_network::detail
