// A SOCKS5 proxy on 127.0.0.1 that relays datagrams, for one client.
#pragma once

#include <atomic>
#include <string>
#include <thread>
#include <vector>

#include "common/socket_address.h"
#include "platform/base/files.h"

namespace nettrans_testing {

class Socks5Proxy {
 public:
  struct Options {
    std::string user = {};  // asked for when there is one
    std::string password = {};
    uint8_t result = 0;      // of the association
    bool in_pieces = false;  // sends its answers byte by byte
    bool silent = false;     // accepts and never answers
    uint16_t port = 0;       // 0 is any
  };

  explicit Socks5Proxy(Options options);
  ~Socks5Proxy();

  zenmo::SocketAddress address() const { return address_; }
  int relayed() const { return relayed_; }
  int connections() const { return connections_; }

 private:
  void Run();
  bool Negotiate(int client);
  bool Receive(int client, size_t size, std::string* out);
  bool Answer(int client, const std::string& bytes);
  void Relay(int client);

  const Options options_;
  base::ScopedFD listener_;
  base::ScopedFD relay_;
  zenmo::SocketAddress address_;
  zenmo::SocketAddress relay_address_;
  std::atomic<bool> stopping_{false};
  std::atomic<int> relayed_{0};
  std::atomic<int> connections_{0};
  std::thread thread_;
};

}  // namespace nettrans_testing
