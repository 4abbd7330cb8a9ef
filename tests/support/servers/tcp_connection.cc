/*
 * Wraps blocking loopback sockets for test clients and servers. Receive appends whatever arrives
 * to received_, and the reading methods take their part from its front, so bytes that came too
 * early wait there for the next call. ReadRequest builds on ReadHead and then reads the body by
 * its Content-Length.
 */
#include "tests/support/servers/tcp_connection.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <sstream>
#include <stdexcept>

#include "platform/base/strings.h"

namespace test {
namespace {

sockaddr_in Address(const std::string& ip, uint16_t port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  // The prefix is checked as well as the syntax, so a name such as "localhost" throws too.
  if (!ip.starts_with("127.") || inet_pton(AF_INET, ip.c_str(), &address.sin_addr) != 1) {
    throw std::runtime_error(ip + " is no loopback address");
  }
  return address;
}

base::ScopedFD NewSocket() {
  return base::ScopedFD(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
}

// The kernel gets the value's own bytes and size, so Value must be the very type that the option
// expects: int, timeval or linger.
template <class Value>
void SetOption(const base::ScopedFD& socket, int level, int name, Value value) {
  setsockopt(socket.get(), level, name, &value, sizeof(value));
}

}  // namespace

std::optional<std::string> HttpRequest::Header(std::string_view name) const {
  // The line break and the colon make the whole name match: "Session" doesn't find "X-Session".
  // Lowering the case keeps the length, so the place found also fits the original head.
  const std::string start = "\r\n" + base::ToLowerASCII(name) + ":";
  const size_t found = base::ToLowerASCII(head).find(start);
  if (found == head.npos) return std::nullopt;
  const size_t value = found + start.size();
  return base::TrimWhitespace(head.substr(value, head.find("\r\n", value) - value));
}

TcpConnection::TcpConnection(base::ScopedFD socket) : socket_(std::move(socket)) {
  // After 60 seconds recv fails, and Receive reports that like a closed connection.
  SetOption(socket_, SOL_SOCKET, SO_RCVTIMEO, timeval{60, 0});
  // Without this the kernel may gather small writes, and bytes sent singly would arrive together.
  SetOption(socket_, IPPROTO_TCP, TCP_NODELAY, 1);
}

std::optional<TcpConnection> TcpConnection::Connect(uint16_t port, const std::string& ip) {
  base::ScopedFD socket = NewSocket();
  const sockaddr_in address = Address(ip, port);
  if (connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0) {
    return std::nullopt;
  }
  return TcpConnection(std::move(socket));
}

std::optional<TcpConnection> TcpConnection::Accept(const base::ScopedFD& listener) {
  for (;;) {
    base::ScopedFD socket(accept4(listener.get(), nullptr, nullptr, SOCK_CLOEXEC));
    if (socket.is_valid()) return TcpConnection(std::move(socket));
    // An interrupted call, or a client that gave up while it was queued, says nothing about the
    // listener, so the wait goes on.
    if (errno != EINTR && errno != ECONNABORTED) return std::nullopt;
  }
}

base::ScopedFD TcpConnection::Listen(uint16_t port, const std::string& ip) {
  base::ScopedFD socket = NewSocket();
  // Has to come before bind, which would otherwise fail while old connections linger on the port.
  SetOption(socket, SOL_SOCKET, SO_REUSEADDR, 1);
  const sockaddr_in address = Address(ip, port);
  if (bind(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0 ||
      listen(socket.get(), SOMAXCONN) != 0) {
    throw std::runtime_error("can't listen on port " + std::to_string(port));
  }
  return socket;
}

bool TcpConnection::Send(std::string_view bytes) {
  while (!bytes.empty()) {
    // send may take only a part, so the loop goes on with the rest. MSG_NOSIGNAL turns a closed
    // peer into an error instead of a signal that ends the process.
    const ssize_t sent = send(socket_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent < 0 && errno != EINTR) return false;
    if (sent > 0) bytes.remove_prefix(sent);
  }
  return true;
}

bool TcpConnection::Receive() {
  char block[65536];
  const ssize_t count = recv(socket_.get(), block, sizeof(block), 0);
  if (count > 0) received_.append(block, count);
  // An interrupted call counts as success without data; the callers check their own condition and
  // call again.
  return count > 0 || (count < 0 && errno == EINTR);
}

std::string TcpConnection::Read(size_t count) {
  while (received_.size() < count && Receive()) {
  }
  std::string bytes = received_.substr(0, count);
  received_.erase(0, count);
  return bytes;
}

std::optional<HttpRequest> TcpConnection::ReadHead() {
  size_t end;
  while ((end = received_.find("\r\n\r\n")) == received_.npos) {
    if (!Receive()) return std::nullopt;
  }
  HttpRequest request;
  request.head = Read(end + 4);
  // An answer is split the same way: "RTSP/1.0 200 OK" gives the method "RTSP/1.0" and the target
  // "200".
  std::istringstream(request.head) >> request.method >> request.target;
  return request;
}

std::optional<HttpRequest> TcpConnection::ReadRequest() {
  std::optional<HttpRequest> request = ReadHead();
  if (!request) return std::nullopt;
  const size_t length = std::stoull(request->Header("Content-Length").value_or("0"));
  request->body = Read(length);
  if (request->body.size() < length) return std::nullopt;
  return request;
}

// Not a close: the descriptor stays valid for a thread that still waits in recv, and that wait
// ends.
void TcpConnection::Shutdown() { shutdown(socket_.get(), SHUT_RDWR); }

void TcpConnection::ResetOnClose() { SetOption(socket_, SOL_SOCKET, SO_LINGER, linger{1, 0}); }

}  // namespace test
