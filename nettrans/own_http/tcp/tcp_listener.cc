#include "nettrans/own_http/tcp/tcp_listener.h"

#include <errno.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include "platform/base/message_loop.h"

namespace zenmo_network::detail {
namespace {

constexpr int kAcceptsAtOnce = 64;
constexpr base::TimeDelta kPauseWithoutDescriptors = base::TimeDelta::FromMilliseconds(100);

}  // namespace

std::unique_ptr<TcpListener> TcpListener::Open(uint16_t port) {
  for (int candidate = port; candidate <= 65535; ++candidate) {
    // A new socket each time: it may be listen that finds the port taken, after bind.
    base::ScopedFD socket(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    // Or the closed connections of an earlier run would keep the port.
    const int on = 1;
    setsockopt(socket.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
    sockaddr_in address = zenmo::ToSockaddrIn({INADDR_ANY, static_cast<uint16_t>(candidate)});
    socklen_t size = sizeof(address);
    if (bind(socket.get(), reinterpret_cast<sockaddr*>(&address), size) == 0 &&
        listen(socket.get(), SOMAXCONN) == 0) {
      getsockname(socket.get(), reinterpret_cast<sockaddr*>(&address), &size);
      return std::unique_ptr<TcpListener>(
          new TcpListener(std::move(socket), ntohs(address.sin_port)));
    }
    if (errno != EADDRINUSE && errno != EINVAL && errno != EACCES) break;
  }
  return nullptr;
}

TcpListener::~TcpListener() {
  if (accepted_) base::MessageLoop::current()->StopWatching(socket_.get());
}

void TcpListener::Start(AcceptCallback accepted) {
  accepted_ = std::move(accepted);
  Watch();
}

void TcpListener::Watch() {
  pause_.Stop();
  base::MessageLoop::current()->WatchFileDescriptor(socket_.get(), base::MessageLoop::WATCH_READ,
                                                    [this](int) { Accept(); });
}

void TcpListener::Accept() {
  for (int i = 0; i < kAcceptsAtOnce; ++i) {
    sockaddr_in peer{};
    socklen_t size = sizeof(peer);
    base::ScopedFD socket(accept4(socket_.get(), reinterpret_cast<sockaddr*>(&peer), &size,
                                  SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (socket.is_valid()) {
      accepted_(TcpSocket(std::move(socket), {peer.sin_addr.s_addr, ntohs(peer.sin_port)}));
      continue;
    }
    if (errno == EMFILE || errno == ENFILE) {
      // The caller stays queued, and would wake the loop without end.
      base::MessageLoop::current()->StopWatching(socket_.get());
      pause_.Start(FROM_HERE, kPauseWithoutDescriptors, [this] { Watch(); });
    }
    return;
  }
}

}  // namespace zenmo_network::detail
