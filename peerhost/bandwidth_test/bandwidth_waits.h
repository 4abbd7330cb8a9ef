// The pauses of the bandwidth tests.
#pragma once

#include "platform/base/time.h"

namespace zenmo_network {

struct BandwidthWaits {
  base::TimeDelta before_first_step = base::TimeDelta::FromSeconds(3);
  base::TimeDelta after_pings = base::TimeDelta::FromSeconds(10);
  base::TimeDelta after_download = base::TimeDelta::FromSeconds(30);  // from its start
};

}  // namespace zenmo_network
