#include "nettrans/udp/udp_socket.h"

#include <arpa/inet.h>
#include <errno.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/uio.h>

#include <algorithm>
#include <cstring>
#include <ranges>

namespace zenmo_network::detail {
namespace {

// A burst of replies must fit: 32 KB would hold 78 small datagrams.
constexpr int kBufferSize = 1 << 20;
constexpr int kBroadcastBufferSize = 65536;

constexpr size_t kLargestRelayed = 8192;

}  // namespace

template <class Ports>
std::shared_ptr<UdpSocket> UdpSocket::OpenFirstFree(const Ports& ports, int buffer_size) {
  base::ScopedFD socket(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
  if (!socket.is_valid()) return nullptr;
  for (const int candidate : ports) {
    const sockaddr_in address = zenmo::ToSockaddrIn({INADDR_ANY, static_cast<uint16_t>(candidate)});
    if (bind(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0) {
      setsockopt(socket.get(), SOL_SOCKET, SO_SNDBUF, &buffer_size, sizeof(buffer_size));
      setsockopt(socket.get(), SOL_SOCKET, SO_RCVBUF, &buffer_size, sizeof(buffer_size));
      sockaddr_in bound{};
      socklen_t size = sizeof(bound);
      getsockname(socket.get(), reinterpret_cast<sockaddr*>(&bound), &size);
      return std::shared_ptr<UdpSocket>(new UdpSocket(std::move(socket), ntohs(bound.sin_port)));
    }
    if (errno != EADDRINUSE && errno != EINVAL && errno != EACCES) break;
  }
  return nullptr;
}

std::shared_ptr<UdpSocket> UdpSocket::Open(uint16_t port) {
  return OpenFirstFree(std::views::iota(int{port}, 65536), kBufferSize);
}

std::shared_ptr<UdpSocket> UdpSocket::OpenForBroadcasts(std::span<const uint16_t> ports) {
  std::shared_ptr<UdpSocket> socket = OpenFirstFree(ports, kBroadcastBufferSize);
  const int on = 1;
  if (socket) setsockopt(socket->descriptor(), SOL_SOCKET, SO_BROADCAST, &on, sizeof(on));
  return socket;
}

bool UdpSocket::SendTo(zenmo::SocketAddress to, std::span<const uint8_t> data) const {
  if (data.empty() || to.ip == 0) return false;
  uint8_t header[kRelayHeader] = {0, 0, 0, 1};
  const uint16_t port = htons(to.port);
  std::memcpy(header + 4, &to.ip, sizeof(to.ip));
  std::memcpy(header + 8, &port, sizeof(port));

  const zenmo::SocketAddress relay = relay_;
  const bool relayed = relay.ip != 0;
  if (relayed && data.size() + kRelayHeader > kLargestRelayed) return false;
  sockaddr_in address = zenmo::ToSockaddrIn(relayed ? relay : to);
  iovec parts[2] = {{header, relayed ? kRelayHeader : 0},
                    {const_cast<uint8_t*>(data.data()), data.size()}};
  msghdr message{};
  message.msg_name = &address;
  message.msg_namelen = sizeof(address);
  message.msg_iov = parts;
  message.msg_iovlen = 2;
  return sendmsg(socket_.get(), &message, 0) >= 0;
}

bool UdpSocket::ReceiveFrom(std::span<uint8_t> buffer, zenmo::SocketAddress* from,
                            std::span<const uint8_t>* data) const {
  sockaddr_in address{};
  socklen_t address_size = sizeof(address);
  const ssize_t size =
      recvfrom(socket_.get(), buffer.data(), buffer.size(), MSG_DONTWAIT | MSG_TRUNC,
               reinterpret_cast<sockaddr*>(&address), &address_size);
  if (size < 0) return false;
  *from = {address.sin_addr.s_addr, ntohs(address.sin_port)};
  *data = {};
  if (static_cast<size_t>(size) > buffer.size()) return true;
  *data = buffer.first(size);
  const zenmo::SocketAddress relay = relay_;
  if (relay.ip == 0) return true;

  // Anybody else could name any sender.
  constexpr uint8_t kIPv4Header[4] = {0, 0, 0, 1};
  if (*from != relay || data->size() < kRelayHeader ||
      !std::equal(kIPv4Header, kIPv4Header + 4, data->begin())) {
    *data = {};
    return true;
  }
  uint16_t port;
  std::memcpy(&from->ip, data->data() + 4, sizeof(from->ip));
  std::memcpy(&port, data->data() + 8, sizeof(port));
  from->port = ntohs(port);
  *data = data->subspan(kRelayHeader);
  return true;
}

}  // namespace zenmo_network::detail
