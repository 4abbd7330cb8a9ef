#include "nettrans/testing/socks5_proxy.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>

#include <cstring>
#include <stdexcept>

namespace nettrans_testing {
namespace {

base::ScopedFD BindLoopback(int type, uint16_t port, zenmo::SocketAddress* address) {
  base::ScopedFD socket(::socket(AF_INET, type | SOCK_CLOEXEC, 0));
  const int on = 1;  // the connections of a proxy before it may still hold the port
  setsockopt(socket.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
  sockaddr_in system = zenmo::ToSockaddrIn({htonl(INADDR_LOOPBACK), port});
  socklen_t size = sizeof(system);
  if (bind(socket.get(), reinterpret_cast<sockaddr*>(&system), size) != 0 ||
      getsockname(socket.get(), reinterpret_cast<sockaddr*>(&system), &size) != 0) {
    throw std::runtime_error("no port for the proxy");
  }
  *address = {system.sin_addr.s_addr, ntohs(system.sin_port)};
  return socket;
}

}  // namespace

Socks5Proxy::Socks5Proxy(Options options) : options_(std::move(options)) {
  listener_ = BindLoopback(SOCK_STREAM, options_.port, &address_);
  relay_ = BindLoopback(SOCK_DGRAM, 0, &relay_address_);
  listen(listener_.get(), 5);
  thread_ = std::thread([this] { Run(); });
}

Socks5Proxy::~Socks5Proxy() {
  stopping_ = true;
  thread_.join();
}

void Socks5Proxy::Run() {
  while (!stopping_) {
    pollfd waiting{listener_.get(), POLLIN, 0};
    if (poll(&waiting, 1, 20) <= 0) continue;
    const base::ScopedFD client(accept(listener_.get(), nullptr, nullptr));
    ++connections_;
    if (Negotiate(client.get())) Relay(client.get());
  }
}

bool Socks5Proxy::Negotiate(int client) {
  std::string request;
  if (!Receive(client, 2, &request) || !Receive(client, request[1], &request)) return false;
  if (options_.silent) return Receive(client, 1, &request);
  const bool has_login = !options_.user.empty();
  if (!Answer(client, has_login ? "\5\2" : std::string("\5\0", 2))) return false;
  if (has_login) {
    const std::string expected = "\1" + std::string(1, static_cast<char>(options_.user.size())) +
                                 options_.user + static_cast<char>(options_.password.size()) +
                                 options_.password;
    if (!Receive(client, expected.size(), &request)) return false;
    const bool right = request == expected;
    if (!Answer(client, right ? std::string("\1\0", 2) : "\1\1") || !right) return false;
  }
  if (!Receive(client, 10, &request) || request != std::string("\5\3\0\1\0\0\0\0\0\0", 10)) {
    return false;
  }
  std::string answer = {5, static_cast<char>(options_.result), 0, 1};
  const uint16_t port = htons(relay_address_.port);
  answer.append(reinterpret_cast<const char*>(&relay_address_.ip), 4);
  answer.append(reinterpret_cast<const char*>(&port), 2);
  return Answer(client, answer) && options_.result == 0;
}

bool Socks5Proxy::Receive(int client, size_t size, std::string* out) {
  out->clear();
  while (out->size() < size && !stopping_) {
    pollfd waiting{client, POLLIN, 0};
    if (poll(&waiting, 1, 20) <= 0) continue;
    char byte;
    if (recv(client, &byte, 1, 0) != 1) return false;
    out->push_back(byte);
  }
  return out->size() == size;
}

bool Socks5Proxy::Answer(int client, const std::string& bytes) {
  if (!options_.in_pieces) {
    return send(client, bytes.data(), bytes.size(), MSG_NOSIGNAL) > 0;
  }
  for (char byte : bytes) {
    if (send(client, &byte, 1, MSG_NOSIGNAL) != 1) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  return true;
}

// The first sender is the client; what others send goes to it, with their address
// in front.
void Socks5Proxy::Relay(int client) {
  sockaddr_in owner{};
  while (!stopping_) {
    pollfd waiting[] = {{client, POLLIN, 0}, {relay_.get(), POLLIN, 0}};
    if (poll(waiting, 2, 20) <= 0) continue;
    if (waiting[0].revents) return;  // the agreement ends with the connection
    char buffer[4096] = {0, 0, 0, 1};
    sockaddr_in from{};
    socklen_t from_size = sizeof(from);
    const ssize_t size = recvfrom(relay_.get(), buffer + 10, sizeof(buffer) - 10, 0,
                                  reinterpret_cast<sockaddr*>(&from), &from_size);
    if (size <= 0) continue;
    if (owner.sin_port == 0) owner = from;
    ++relayed_;
    if (from.sin_port == owner.sin_port) {
      sockaddr_in to{};
      to.sin_family = AF_INET;
      std::memcpy(&to.sin_addr, buffer + 14, 4);
      std::memcpy(&to.sin_port, buffer + 18, 2);
      sendto(relay_.get(), buffer + 20, size - 10, 0, reinterpret_cast<sockaddr*>(&to), sizeof(to));
    } else {
      std::memcpy(buffer + 4, &from.sin_addr, 4);
      std::memcpy(buffer + 8, &from.sin_port, 2);
      sendto(relay_.get(), buffer, size + 10, 0, reinterpret_cast<sockaddr*>(&owner),
             sizeof(owner));
    }
  }
}

}  // namespace nettrans_testing
