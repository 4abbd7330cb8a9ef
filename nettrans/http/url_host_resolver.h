// Turns the answers of the server list into attempts, and tells it how they went.
#pragma once

#include <deque>

#include "nettrans/ack/servers.h"
#include "nettrans/http/ack_http_request.h"

namespace nettrans_http {

class UrlHostResolver {
 public:
  explicit UrlHostResolver(zenmo_network::detail::Servers* servers) : servers_(servers) {}

  // In the order to try, without their callbacks; none for a URL that is neither HTTP
  // nor HTTPS. All keep the port of the URL, whatever the answers say.
  std::deque<AckHttpAttempt> BuildAttempts(const AckHttpRequest& request) const;
  void ReportAttempt(const AckHttpAttempt& attempt, bool success) const;

 private:
  zenmo_network::detail::Servers* const servers_;
};

}  // namespace nettrans_http
