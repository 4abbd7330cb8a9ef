// The HTTP requests of a diagnosis: its worker waits for each, until the run is stopped.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "nettrans/include/network.h"
#include "platform/base/ref_counted.h"

namespace zenmo::net_detect {

struct HttpResult {
  bool is_2xx() const { return error == 0 && status >= 200 && status <= 299; }

  int32_t error = 0;  // of the transfer, or why it didn't start
  int32_t status = 0;
  std::string body = {};  // only where it was asked for
};

// Stop and stopped may come from any thread. Without a network object every request fails.
class HttpWaiter {
 public:
  enum Body { kDropBody, kKeepBody };

  explicit HttpWaiter(scoped_refptr<INetwork> network);

  // These give none once the run is stopped. No request starts then, and one that is under way
  // runs out in the core, unheard.
  std::optional<HttpResult> Get(const std::string& url, Body body = kDropBody);
  std::optional<HttpResult> Post(const std::string& url, const std::string& data);
  // By the core's own client, which speaks no HTTPS. The body is never held in memory.
  std::optional<HttpResult> Download(const std::string& url);

  // For good.
  void Stop();
  bool stopped() const;

 private:
  struct Shared;
  using StartRequest = std::function<NetworkError(zenmo_network::HttpCompletion)>;

  std::optional<HttpResult> StartAndWait(Body body, const StartRequest& start);

  const scoped_refptr<INetwork> network_;
  const std::shared_ptr<Shared> shared_;  // with completions, which may outlive this
};

}  // namespace zenmo::net_detect
