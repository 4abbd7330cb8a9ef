// The HTTP requests of a diagnosis: its worker waits for each, until the run is stopped.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <utility>

#include "nettrans/include/network.h"
#include "platform/base/ref_counted.h"

namespace zenmo::net_detect {

struct HttpResult {
  bool is_2xx() const { return error == 0 && status >= 200 && status <= 299; }

  int32_t error = 0;  // of the transfer, or why it didn't start
  int32_t status = 0;
  std::string body = {};  // only where it was asked for
};

// Without a network object every request fails.
class HttpWaiter {
 public:
  enum Body { kDropBody, kKeepBody };

  HttpWaiter(scoped_refptr<INetwork> network, std::stop_token stop)
      : network_(std::move(network)), stop_(std::move(stop)) {}

  const std::stop_token& stop() const { return stop_; }

  // These give none once the run is stopped. No request starts then, and one that is under way
  // runs out in the core, unheard.
  std::optional<HttpResult> Get(const std::string& url, Body body = kDropBody);
  std::optional<HttpResult> Post(const std::string& url, const std::string& data);
  // By the core's own client, which speaks no HTTPS. The body is never held in memory.
  std::optional<HttpResult> Download(const std::string& url);

 private:
  using StartRequest = std::function<NetworkError(zenmo_network::HttpCompletion)>;

  std::optional<HttpResult> StartAndWait(Body body, const StartRequest& start);

  const scoped_refptr<INetwork> network_;
  const std::stop_token stop_;
};

}  // namespace zenmo::net_detect
