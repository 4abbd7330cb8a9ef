// Checks that the login service answers, for the user's own id and eight test accounts. What it
// answers isn't read.
#pragma once

#include <string>
#include <vector>

#include "peerhost/net_detect/services/login_requests.h"
#include "peerhost/net_detect/services/service_result.h"

namespace zenmo::net_detect {

// On the worker of a diagnosis. After a stop no further account is tried.
class LoginServiceChecker {
 public:
  LoginServiceChecker(const zenmo_network::NetDetectServiceConfig& config, INetwork* network,
                      HttpWaiter* http, ServiceResultCallback on_result);

  // A request that is stopped reports nothing.
  void RunHttpLogins();
  void RunUdpLogins();

 private:
  void Report(const LoginTestAccount& account, const char* transport,
              const std::string& error) const;

  const zenmo_network::NetDetectServiceConfig config_;
  INetwork* const network_;
  HttpWaiter* const http_;
  const ServiceResultCallback on_result_;
  const base::MD5Digest hardware_;
  const std::vector<LoginTestAccount> accounts_;
};

}  // namespace zenmo::net_detect
