// An HTTP proxy on 127.0.0.1 that tunnels to port 443 alone, as company proxies do.
#pragma once

#include "tests/support/servers/server_process.h"

namespace test {

class Tinyproxy {
 public:
  // Without a user it asks for no login. Both hold letters and digits only. A server that
  // can't have port 443 tells its own one.
  explicit Tinyproxy(const std::string& user = "", const std::string& password = "",
                     uint16_t https_port = 443);

  uint16_t port() const { return process_.port(); }

  // The request lines that it has got, once there are so many: "GET http://... HTTP/1.1".
  std::vector<std::string> WaitForRequests(size_t count) const;
  std::string Log() const { return process_.Read("proxy.log"); }

 private:
  ServerProcess process_;
};

}  // namespace test
