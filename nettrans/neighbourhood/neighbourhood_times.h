// How long the parts of the neighbourhood wait. Tests shorten it.
#pragma once

#include "platform/base/time.h"

namespace zenmo_network::detail {

struct NeighbourhoodTimes {
  // For the answer to a NAT request, and to each step of a NAT check.
  base::TimeDelta nat_answer = base::TimeDelta::FromSeconds(8);

  // From one round of the relay client's work to the next.
  base::TimeDelta relay_round = base::TimeDelta::FromSeconds(2);
  // For a relay's answer, before it or the next one is asked again.
  base::TimeDelta relay_retry = base::TimeDelta::FromSeconds(5);
  // Of silence, before a keep-alive is sent.
  base::TimeDelta keep_alive = base::TimeDelta::FromSeconds(10);
  // Of silence, before a relay forgets a peer.
  base::TimeDelta peer_silence = base::TimeDelta::FromSeconds(15);
  // After three requests for candidates that brought none.
  base::TimeDelta obtain_pause = base::TimeDelta::FromSeconds(60);

  // From one probe of the alive watch to the next.
  base::TimeDelta probe_while_up = base::TimeDelta::FromSeconds(12);
  base::TimeDelta probe_while_down = base::TimeDelta::FromSeconds(3);
  // For the end of the UPnP helper.
  base::TimeDelta upnp_helper = base::TimeDelta::FromSeconds(60);
};

// A null time stands for "never", which is longer ago than any span.
inline bool IsLongerAgo(base::TimeTicks time, base::TimeDelta span) {
  return time.is_null() || base::TimeTicks::Now() - time > span;
}

}  // namespace zenmo_network::detail
