#include "playcore/sources/protocols/transport/connection.h"

#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "common/has_connected.h"

namespace playcore {
namespace {

using base::TimeDelta;
using base::TimeTicks;

constexpr int kLineStep = 1024;

bool MayTryAgain() { return errno == EAGAIN || errno == EINTR; }

}  // namespace

base::ScopedFD CreateTcpSocket(int family) {
  base::ScopedFD created(socket(family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  if (!created.is_valid()) {
    perror("socket() failed");
    return created;
  }
  // Messages are sent whole. One that is held back, such as the goodbye, is lost when the
  // socket is closed with unread bytes in it.
  const int on = 1;
  setsockopt(created.get(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
  return created;
}

bool Connection::ConnectToHost(const std::string& host, int port, TimeDelta timeout) {
  Reset();
  if (port <= 0 || port > UINT16_MAX) return false;
  const TimeTicks deadline = TimeTicks::Now() + timeout;
  const std::vector<Endpoint> servers = ResolveHost(host, deadline, *stop_);
  int64_t untried = std::ssize(servers);
  return std::ranges::any_of(servers, [&](const Endpoint& server) {
    // An address that swallows packets leaves time for the others.
    const int64_t share = (deadline - TimeTicks::Now()).InMicroseconds() / untried--;
    return ConnectTo(server.WithPort(port), TimeDelta::FromMicroseconds(share));
  });
}

bool Connection::ConnectTo(const Endpoint& server, TimeDelta timeout) {
  Reset();
  if (stop_->is_raised()) return false;
  base::ScopedFD socket = CreateTcpSocket(server.family());
  if (!socket.is_valid()) return false;
  if (connect(socket.get(), server.address(), server.size()) != 0 && errno != EINPROGRESS) {
    return false;
  }
  if (!stop_->WaitFor(socket.get(), POLLOUT, TimeTicks::Now() + timeout) ||
      !zenmo::HasConnected(socket.get())) {
    return false;
  }
  Reset(std::move(socket));
  return true;
}

void Connection::Reset(base::ScopedFD socket) {
  socket_ = std::move(socket);
  pushed_back_.clear();
}

bool Connection::Send(std::string_view bytes) {
  if (!is_open()) return false;
  const TimeTicks deadline = TimeTicks::Now() + g_stream_limits.receive_timeout;
  while (!bytes.empty()) {
    const ssize_t sent = send(socket_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent >= 0) {
      bytes.remove_prefix(sent);
    } else if (!MayTryAgain()) {
      perror("send() failed");
      return false;
    } else if (!stop_->WaitFor(socket_.get(), POLLOUT, deadline)) {
      return false;
    }
  }
  return true;
}

int Connection::ReceiveWithWait(void* buffer, int size, TimeDelta timeout) {
  const TimeTicks deadline = TimeTicks::Now() + timeout;
  while (is_open() && stop_->WaitFor(socket_.get(), POLLIN, deadline)) {
    const ssize_t count = recv(socket_.get(), buffer, size, 0);
    if (count >= 0) return static_cast<int>(count);
    if (MayTryAgain()) continue;
    perror("recv() failed\n");
    break;
  }
  return -1;
}

int Connection::ReadSome(void* buffer, int size) {
  if (pushed_back_.empty()) return ReceiveWithWait(buffer, size, g_stream_limits.receive_timeout);
  char* bytes = static_cast<char*>(buffer);
  const int count = static_cast<int>(pushed_back_.copy(bytes, size));
  pushed_back_.erase(0, count);
  if (count == size) return count;
  return count + std::max(ReceiveWithWait(bytes + count, size - count, TimeDelta()), 0);
}

int Connection::ReadExact(void* buffer, int size) {
  int filled = 0;
  while (filled < size) {
    const int count = ReadSome(static_cast<char*>(buffer) + filled, size - filled);
    if (count < 0) return -1;
    if (count == 0) break;
    filled += count;
  }
  return filled;
}

std::optional<std::string> Connection::ReadLine(size_t* budget) {
  size_t searched = 0;
  size_t end;
  while ((end = pushed_back_.find('\n', searched)) == std::string::npos) {
    searched = pushed_back_.size();
    if (searched >= *budget) return std::nullopt;
    char step[kLineStep];
    const int count = ReceiveWithWait(step, kLineStep, g_stream_limits.receive_timeout);
    if (count <= 0) return std::nullopt;
    pushed_back_.append(step, count);
  }
  if (end >= *budget) return std::nullopt;
  *budget -= end + 1;
  std::string line = pushed_back_.substr(0, end);
  pushed_back_.erase(0, end + 1);
  if (line.ends_with('\r')) line.pop_back();
  return line;
}

bool Connection::WaitReadable(TimeDelta timeout) {
  return !pushed_back_.empty() ||
         (is_open() && stop_->WaitFor(socket_.get(), POLLIN, TimeTicks::Now() + timeout));
}

}  // namespace playcore
