// What the relay client has done, and how long it spent in each of its states.
#pragma once

#include <array>
#include <mutex>

#include "nettrans/include/network_config.h"
#include "platform/base/time.h"

namespace zenmo_network::detail {

// From any thread.
class RelayStatistics {
 public:
  enum State { kObtaining, kRegistering, kConnected };

  // Count(&IpRequestStats::ipRequest)
  void Count(uint32_t IpRequestStats::*counter);
  void EnterState(State state);
  // For candidates that arrive: a relay may have answered in the meantime.
  void LeaveObtaining();

  // The counters begin again at 0; the times are totals and keep growing.
  IpRequestStats Take();

 private:
  // Adds the running time to its state's total. Holds the lock.
  void CloseState(base::TimeTicks now);

  const base::TimeTicks created_ = base::TimeTicks::Now();

  std::mutex mutex_;
  IpRequestStats counters_;
  State state_ = kObtaining;
  base::TimeTicks state_since_ = created_;
  std::array<base::TimeDelta, 3> totals_;
};

}  // namespace zenmo_network::detail
