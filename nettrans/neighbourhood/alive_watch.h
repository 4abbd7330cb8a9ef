// Notices when the network goes and when it comes back, by a look at routes and adapters.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>

#include "nettrans/common/async_dns.h"
#include "nettrans/common/tick_timeout.h"
#include "nettrans/include/network_callbacks.h"
#include "nettrans/neighbourhood/neighbourhood_times.h"
#include "nettrans/neighbourhood/probes/routes.h"

namespace zenmo_network::detail {

// One thread polls; the rest may come from any.
class AliveWatch {
 public:
  explicit AliveWatch(const NeighbourhoodTimes& times) : times_(times) {}

  // The target of the probe is `proxy_ip` or, when that is 0, the host of the URL once its
  // address is known. Only the first call counts.
  void Start(uint32_t proxy_ip, const std::string& url, AsyncDns* dns);

  // Probes when it is time to, and gives the change since the last probe, if there is one.
  std::optional<NetworkStatus> Poll();

  // 0 before the first probe, 1 for a network that is down, 2 for one that is up.
  int32_t state() const { return !probed_ ? 0 : probe_->alive() ? 2 : 1; }
  uint32_t target() const { return probe_->target(); }

 private:
  const NeighbourhoodTimes& times_;
  // Shared with the look-up of the target, which may end after the watch.
  const std::shared_ptr<NetworkAliveProbe> probe_ = std::make_shared<NetworkAliveProbe>();
  std::atomic<bool> started_{false};
  std::atomic<bool> probed_{false};
  TickTimeout pause_;
};

}  // namespace zenmo_network::detail
