// Works out which providers the user's traffic reaches first: it traces both test servers, and
// asks the servers whose routers those are at which the routes part.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "nettrans/include/network.h"
#include "peerhost/isp/icmp.h"
#include "platform/base/ref_counted.h"
#include "platform/base/thread.h"

namespace zenmo_network::detail {

// Made, called and destroyed on the owner's thread, never from its own callback.
class TracertSrvGetISPOrder {
 public:
  // On the job's thread, or within Begin when the system gives none. Without a router, or with one
  // whose provider stays unknown, `ok` is false and the order empty.
  using Callback =
      std::function<void(bool ok, std::vector<uint8_t> order, std::vector<uint32_t> routers)>;

  TracertSrvGetISPOrder();
  ~TracertSrvGetISPOrder() { Stop(); }

  // Both before Begin. Without a network object no provider becomes known.
  void SetCallback(Callback callback) { on_result_ = std::move(callback); }
  void set_network(scoped_refptr<INetwork> network) { network_ = std::move(network); }

  // Does nothing from one Begin to the next Stop. No server is traced twice.
  void Begin();
  // During the traces no further probe leaves, and nothing is reported. Lookups that have begun
  // go on, and the report follows. It doesn't wait.
  void Cancel() { running_ = false; }
  // Cancels and waits: 3 s for a probe, or 6 s for each lookup, at most.
  void Stop();

 private:
  void Run();
  std::optional<std::vector<uint8_t>> QueryIsps(const std::vector<uint32_t>& routers);

  Callback on_result_;
  scoped_refptr<INetwork> network_;
  std::vector<std::string> servers_to_trace_;
  std::map<std::string, Route> routes_;
  std::atomic<bool> running_{false};
  base::Thread thread_{"TracertServer"};
};

}  // namespace zenmo_network::detail
