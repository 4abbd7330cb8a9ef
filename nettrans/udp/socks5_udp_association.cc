#include "nettrans/udp/socks5_udp_association.h"

#include <arpa/inet.h>
#include <errno.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <array>
#include <cstring>
#include <string>

#include "common/has_connected.h"
#include "common/socks5_login.h"
#include "platform/base/time.h"

namespace zenmo_network::detail {
namespace {

constexpr base::TimeDelta kPatience = base::TimeDelta::FromSeconds(3);
constexpr int kLookForStopMs = 50;

// A TCP connection whose every wait ends after a while, or with `stopping`.
class Connection final : public zenmo::Socks5Channel {
 public:
  explicit Connection(const std::atomic<bool>& stopping)
      : stopping_(stopping),
        socket_(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {}

  bool Connect(zenmo::SocketAddress address) {
    sockaddr_in system = zenmo::ToSockaddrIn(address);
    if (connect(socket_.get(), reinterpret_cast<sockaddr*>(&system), sizeof(system)) == 0) {
      return true;
    }
    return errno == EINPROGRESS && WaitFor(POLLOUT) && zenmo::HasConnected(socket_.get());
  }

  // The few bytes of a request always fit the socket's buffer.
  bool Send(std::string_view request) override {
    return send(socket_.get(), request.data(), request.size(), MSG_NOSIGNAL) ==
           static_cast<ssize_t>(request.size());
  }

  // The whole answer, in however many pieces it comes.
  bool Receive(void* answer, size_t size) override {
    for (size_t filled = 0; filled < size;) {
      if (!WaitFor(POLLIN)) return false;
      const ssize_t count =
          recv(socket_.get(), static_cast<char*>(answer) + filled, size - filled, 0);
      if (count <= 0) return false;
      filled += count;
    }
    return true;
  }

  // Hands over the socket, which from now on notices when the other end is gone.
  base::ScopedFD Take() {
    const auto set = [this](int level, int option, int value) {
      setsockopt(socket_.get(), level, option, &value, sizeof(value));
    };
    set(SOL_SOCKET, SO_KEEPALIVE, 1);
    set(IPPROTO_TCP, TCP_KEEPIDLE, 30);
    set(IPPROTO_TCP, TCP_KEEPINTVL, 10);
    set(IPPROTO_TCP, TCP_KEEPCNT, 3);
    return std::move(socket_);
  }

 private:
  bool WaitFor(short event) {
    const base::TimeTicks end = base::TimeTicks::Now() + kPatience;
    while (!stopping_ && base::TimeTicks::Now() < end) {
      pollfd descriptor{socket_.get(), event, 0};
      if (poll(&descriptor, 1, kLookForStopMs) > 0) return true;
    }
    return false;
  }

  const std::atomic<bool>& stopping_;
  base::ScopedFD socket_;
};

bool LogIn(Connection* connection, const ProxySettings& proxy) {
  std::optional<zenmo::Socks5Login> login;
  if (!proxy.user.empty()) login = {proxy.user, proxy.password};
  return zenmo::LogInToSocks5(connection, login);
}

bool Associate(Connection* connection, zenmo::SocketAddress* relay) {
  // The address that datagrams will come from isn't told.
  std::array<uint8_t, 10> answer;
  if (!connection->Send(std::string("\5\3\0\1\0\0\0\0\0\0", 10)) ||
      !connection->Receive(answer.data(), answer.size()) || answer[0] != 5 || answer[1] != 0 ||
      answer[3] != 1) {
    return false;
  }
  uint16_t port;
  std::memcpy(&relay->ip, &answer[4], sizeof(relay->ip));
  std::memcpy(&port, &answer[8], sizeof(port));
  relay->port = ntohs(port);
  return relay->ip != 0 && relay->port != 0;
}

}  // namespace

std::unique_ptr<Socks5UdpAssociation> Socks5UdpAssociation::Open(
    const ProxySettings& proxy, const std::atomic<bool>& stopping) {
  if (proxy.type != kSocks5Proxy || proxy.address.ip == 0 || proxy.user.size() > 255 ||
      proxy.password.size() > 255) {
    return nullptr;
  }
  Connection connection(stopping);
  zenmo::SocketAddress relay;
  if (!connection.Connect(proxy.address) || !LogIn(&connection, proxy) ||
      !Associate(&connection, &relay)) {
    return nullptr;
  }
  return std::unique_ptr<Socks5UdpAssociation>(new Socks5UdpAssociation(connection.Take(), relay));
}

bool Socks5UdpAssociation::IsAlive() const {
  char unexpected;
  const ssize_t count = recv(connection_.get(), &unexpected, 1, MSG_DONTWAIT);
  return count > 0 || (count < 0 && errno == EAGAIN);
}

}  // namespace zenmo_network::detail
