// pyftpdlib on 127.0.0.1, serving the files that a test gives it.
#pragma once

#include "tests/support/servers/server_process.h"

namespace test {

// It takes anonymous logins, and the user "localhost" with the password "p@ss".
class FtpServer {
 public:
  struct Options {
    std::string passive_address = {};  // what PASV names instead of its own
    std::string refused = {};          // commands that it doesn't know: "PASV SIZE"
    bool listens_on_ipv6 = false;      // on ::1, too
  };

  FtpServer() : FtpServer(Options()) {}
  explicit FtpServer(const Options& options);

  uint16_t port() const { return process_.port(); }
  // 0 when it wasn't asked for, or the machine has no IPv6.
  int ipv6_port() const;
  std::string Url(const std::string& path) const;
  void Put(const std::string& name, std::string_view bytes) const {
    process_.Write("files/" + name, bytes);
  }

  // The command lines that it has got, once so many sessions have said "QUIT".
  std::vector<std::string> WaitForSessions(size_t count) const;

 private:
  ServerProcess process_;
};

}  // namespace test
