// A SOCKS5 proxy on 127.0.0.1.
#pragma once

#include "tests/support/servers/server_process.h"

namespace test {

class Microsocks {
 public:
  // Without a user it asks for no login.
  explicit Microsocks(const std::string& user = "", const std::string& password = "");

  uint16_t port() const { return process_.port(); }

  // Its log's lines for the tunnels that it has made, once there are so many.
  std::vector<std::string> WaitForTunnels(size_t count) const {
    return process_.WaitForLines("output", "connected to", count);
  }

 private:
  ServerProcess process_;
};

}  // namespace test
