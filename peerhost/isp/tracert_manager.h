// Traces the route to one address, on a thread of its own.
#pragma once

#include <functional>
#include <stop_token>
#include <string>

#include "peerhost/isp/icmp.h"
#include "platform/base/thread.h"

namespace zenmo_network {

// Made, called and destroyed on the owner's thread, never from its own callback.
class TracertManager {
 public:
  // On the manager's thread, or within Start when the system gave none. The route is empty when
  // the host isn't a dotted address.
  using Callback = std::function<void(Route)>;

  TracertManager(std::string host, uint32_t max_hops);
  // Cancels.
  ~TracertManager();

  // Before Start.
  void set_callback(Callback callback) { on_result_ = std::move(callback); }

  void Start();
  // The trace ends at once, and nothing is reported. It doesn't wait.
  void Cancel() { stop_.request_stop(); }

 private:
  void Run();

  const std::string host_;
  const uint32_t max_hops_;
  Callback on_result_;
  std::stop_source stop_;
  base::Thread thread_{"TracertManager"};
};

}  // namespace zenmo_network
