// A server of numbered commands on 127.0.0.1.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <vector>

#include "nettrans/include/server_entry.h"
#include "nettrans/udp/udp_client.h"

namespace nettrans_testing {

using Bytes = std::vector<uint8_t>;

// Answers each command under its serial, in the frame that it came in or, when
// that is too small, in fragments.
class CommandServer {
 public:
  struct Request {
    Bytes payload;
    zenmo_network::RecvPackage message;
    base::TimeTicks arrived;
  };
  // Any thread of the server's; an empty answer is none.
  using Answer = std::function<Bytes(const Request& request)>;

  enum Memory { kRemember, kForget };

  explicit CommandServer(Answer answer = nullptr, Memory memory = kRemember);
  ~CommandServer() { udp_.Stop(); }

  uint16_t port() const { return udp_.local_port(); }
  zenmo::SocketAddress address() const { return {zenmo::StringToSockAddr("127.0.0.1"), port()}; }
  // As the server lists name it.
  zenmo_network::ServerItemInfo item() const { return {"127.0.0.1", "", port(), 0, 0}; }

  // All that arrived once there are so many; throws when they don't come. Not for a
  // server that forgets.
  std::vector<Request> WaitForRequests(size_t count);

  // Sends without being asked.
  bool Send(uint8_t type, zenmo::SocketAddress to, uint64_t serial, const Bytes& payload) {
    return udp_.Send(type, to, serial, payload);
  }

 private:
  void OnMessage(zenmo_network::RecvPackage message);

  const Answer answer_;
  const Memory memory_;
  std::mutex mutex_;
  std::condition_variable arrived_;
  std::vector<Request> requests_;
  zenmo_network::detail::UdpClient udp_;
};

}  // namespace nettrans_testing
