// nginx on loopback, serving the files that a test gives it.
//
//   Nginx nginx({.directives = "location = /old { return 302 /song.mp3; }"});
//   nginx.Put("song.mp3", bytes);
//   Play(nginx.Url("/old"));
#pragma once

#include <optional>

#include "tests/support/servers/certificate_authority.h"
#include "tests/support/servers/server_process.h"

namespace test {

class Nginx {
 public:
  struct Options {
    std::string directives = {};  // of its one server block; paths count from its folder
    std::vector<std::string> addresses = {"127.0.0.1"};  // all with the same port
    std::optional<Certificate> certificate = {};         // with one it speaks HTTPS only
  };

  // A line of the access log.
  struct Request {
    int connection;       // the same for requests on one connection
    std::string address;  // that it came to
    int status;
    std::string line;  // "GET /path HTTP/1.1"
    std::string host;  // these two are headers, "-" when missing
    std::string user_agent;
    std::string body_file;  // with "client_body_in_file_only on", for a location that passes on
  };

  Nginx() : Nginx(Options()) {}
  explicit Nginx(const Options& options);

  uint16_t port() const { return process_.port(); }
  // At its first address.
  std::string Url(const std::string& path = "/") const { return origin_ + path; }

  // Serves the bytes as "/name", and gives the file's path.
  std::string Put(const std::string& name, std::string_view bytes) const {
    return process_.Write("www/" + name, bytes);
  }

  // All that it has answered, once there are so many.
  std::vector<Request> WaitForRequests(size_t count) const;

 private:
  ServerProcess process_;
  std::string origin_;
};

}  // namespace test
