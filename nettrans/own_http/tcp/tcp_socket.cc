#include "nettrans/own_http/tcp/tcp_socket.h"

#include <errno.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include "common/has_connected.h"

namespace zenmo_network::detail {

TcpSocket TcpSocket::Connect(zenmo::SocketAddress peer) {
  base::ScopedFD socket(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  const sockaddr_in address = zenmo::ToSockaddrIn(peer);
  if (connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0 &&
      errno != EINPROGRESS) {
    socket.reset();
  }
  return TcpSocket(std::move(socket), peer);
}

TcpSocket::TcpSocket(base::ScopedFD socket, zenmo::SocketAddress peer)
    : socket_(std::move(socket)), peer_(peer) {
  const auto set = [this](int option, int value) {
    setsockopt(socket_.get(), IPPROTO_TCP, option, &value, sizeof(value));
  };
  // A form follows its head in sends of its own, which must not wait for an ACK.
  set(TCP_NODELAY, 1);
  // A slow line must not seem idle while it sends what the system has taken at once.
  set(TCP_NOTSENT_LOWAT, 16 << 10);
}

bool TcpSocket::ConnectSucceeded() const { return zenmo::HasConnected(socket_.get()); }

ssize_t TcpSocket::Send(std::span<const uint8_t> bytes) {
  const ssize_t count = send(socket_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
  return count < 0 ? -errno : count;
}

ssize_t TcpSocket::Receive(std::span<uint8_t> buffer) {
  const ssize_t count = recv(socket_.get(), buffer.data(), buffer.size(), 0);
  return count < 0 ? -errno : count;
}

void TcpSocket::ShutdownSend() { shutdown(socket_.get(), SHUT_WR); }

}  // namespace zenmo_network::detail
