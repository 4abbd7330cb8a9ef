// Says when a missing key may be asked for. A yes counts as a request. It takes no lock, and
// its times never run backwards.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <set>

#include "platform/base/time.h"

namespace zenmo_p2p {

class KeyRequestPacing {
 public:
  static constexpr base::TimeDelta kInterval = base::TimeDelta::FromSeconds(3);
  static constexpr base::TimeDelta kGiveUpAfter = base::TimeDelta::FromSeconds(10);

  // Once in each interval, until kGiveUpAfter has passed since the first attempt.
  bool MayAskForAll(base::TimeTicks now);
  // Once in each interval for each id.
  bool MayAskFor(int32_t key_id, base::TimeTicks now);

  // Ids are forgotten after their interval: a host may ask for any number of them.
  size_t remembered_ids() const { return recent_ids_.size(); }

 private:
  struct Request {
    int32_t key_id;
    base::TimeTicks time;
  };

  std::optional<base::TimeTicks> first_for_all_;
  base::TimeTicks last_for_all_;
  std::deque<Request> recent_;    // the oldest first
  std::set<int32_t> recent_ids_;  // of those requests
};

}  // namespace zenmo_p2p
