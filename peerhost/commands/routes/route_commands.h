// Route traces and the order of providers. Each job has a thread, and its result is the only
// answer.
#pragma once

#include <list>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "peerhost/commands/topic.h"
#include "peerhost/isp/tracert_manager.h"
#include "peerhost/isp/tracert_srv_get_isp_order.h"

namespace transfer {

class RouteCommands final : public Topic {
 public:
  using Topic::Topic;

  void Stop() override;

  // To "host", with "length" probes at most.
  void StartTracert(const Request& request);
  // "command" 1 starts a job; any other cancels it. A "serialNumber" works once in a session.
  void ISPOrderControl(const Request& request);

 private:
  void TracertResult(int serial, const std::string& host, const zenmo_network::Route& hops);
  void ISPOrderResult(int serial, bool ok, const std::vector<uint8_t>& order,
                      const std::vector<uint32_t>& routers);

  std::list<zenmo_network::TracertManager> traces_;  // until their results
  // By "serialNumber". Without a job once that has ended.
  std::map<int, std::optional<zenmo_network::detail::TracertSrvGetISPOrder>> order_jobs_;
};

}  // namespace transfer
