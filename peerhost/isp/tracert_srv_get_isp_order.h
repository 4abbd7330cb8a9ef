// Works out which providers the user's traffic reaches first: it traces both test servers, and
// asks the servers whose routers those are at which the routes part.
#pragma once

#include <functional>
#include <optional>
#include <stop_token>
#include <vector>

#include "nettrans/include/network.h"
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

  // Cancels.
  ~TracertSrvGetISPOrder();

  // Both before Begin. Without a network object no provider becomes known.
  void SetCallback(Callback callback) { on_result_ = std::move(callback); }
  void set_network(scoped_refptr<INetwork> network) { network_ = std::move(network); }

  // Once. `on_ended` comes behind the result, also without one. From then on the destructor has
  // nothing to wait for.
  void Begin(base::Closure on_ended);
  // Traces end at once, and nothing is reported. Lookups end at once, too, but their report
  // follows. It doesn't wait.
  void Cancel() { stop_.request_stop(); }

 private:
  void Run();
  std::optional<std::vector<uint8_t>> QueryIsps(const std::vector<uint32_t>& routers);

  Callback on_result_;
  scoped_refptr<INetwork> network_;
  std::stop_source stop_;
  base::Thread thread_{"TracertServer"};
};

}  // namespace zenmo_network::detail
