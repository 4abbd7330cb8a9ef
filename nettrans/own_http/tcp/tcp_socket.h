// A TCP connection whose calls never wait.
#pragma once

#include <sys/types.h>

#include <span>

#include "common/socket_address.h"
#include "platform/base/files.h"

namespace zenmo_network::detail {

class TcpSocket {
 public:
  // Starts to connect. The descriptor becomes writable when that has ended, either
  // way; it is -1 when it failed at once.
  static TcpSocket Connect(zenmo::SocketAddress peer);
  // One that was accepted.
  TcpSocket(base::ScopedFD socket, zenmo::SocketAddress peer);

  int descriptor() const { return socket_.get(); }
  zenmo::SocketAddress peer() const { return peer_; }
  // Once connecting has ended.
  bool ConnectSucceeded() const;

  // The number of bytes, or minus errno: -EAGAIN while none can be moved. Receive
  // gives 0 when the peer has closed.
  ssize_t Send(std::span<const uint8_t> bytes);
  ssize_t Receive(std::span<uint8_t> buffer);
  void ShutdownSend();

 private:
  base::ScopedFD socket_;
  zenmo::SocketAddress peer_;
};

}  // namespace zenmo_network::detail
