// Accepts TCP connections on all addresses of the machine.
#pragma once

#include <functional>
#include <memory>

#include "nettrans/own_http/tcp/tcp_socket.h"
#include "platform/base/timer.h"

namespace zenmo_network::detail {

// Opened on any thread. Once started it belongs to that thread's I/O loop, and is
// destroyed there.
class TcpListener {
 public:
  using AcceptCallback = std::function<void(TcpSocket socket)>;

  // On the port, or the next one that is free and allowed; null when there is none.
  static std::unique_ptr<TcpListener> Open(uint16_t port);
  ~TcpListener();

  uint16_t port() const { return port_; }
  void Start(AcceptCallback accepted);

 private:
  TcpListener(base::ScopedFD socket, uint16_t port) : socket_(std::move(socket)), port_(port) {}
  void Watch();
  void Accept();

  const base::ScopedFD socket_;
  const uint16_t port_;
  AcceptCallback accepted_;
  base::Timer pause_;
};

}  // namespace zenmo_network::detail
