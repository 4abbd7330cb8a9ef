#include "playcore/sources/protocols/transport/endpoint.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <poll.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>
#include <mutex>

#include "common/lookup_thread.h"

namespace playcore {
namespace {

std::vector<Endpoint> AskSystem(const std::string& host, int flags) {
  addrinfo hints{};
  hints.ai_socktype = SOCK_STREAM;
  hints.ai_flags = flags;
  addrinfo* found = nullptr;
  if (const int error = getaddrinfo(host.c_str(), nullptr, &hints, &found)) {
    if (flags != AI_NUMERICHOST) fprintf(stderr, "getaddrinfo() failed: %s\n", gai_strerror(error));
    return {};
  }
  std::vector<Endpoint> endpoints;
  for (const addrinfo* entry = found; entry; entry = entry->ai_next) {
    endpoints.emplace_back(entry->ai_addr, entry->ai_addrlen);
  }
  freeaddrinfo(found);
  return endpoints;
}

// Shared with the look-up's thread.
struct Lookup {
  const base::ScopedFD done{eventfd(0, EFD_CLOEXEC)};
  std::mutex mutex;
  std::vector<Endpoint> endpoints;
};

}  // namespace

Endpoint::Endpoint(const sockaddr* address, socklen_t size) {
  std::memcpy(&address_, address, std::min<size_t>(size, sizeof(address_)));
}

Endpoint Endpoint::LocalOf(int socket) {
  Endpoint local;
  socklen_t size = local.size();
  if (getsockname(socket, &local.address_.any, &size) != 0) perror("getsockname() failed");
  return local;
}

Endpoint Endpoint::PeerOf(int socket) {
  Endpoint peer;
  socklen_t size = peer.size();
  getpeername(socket, &peer.address_.any, &size);
  return peer;
}

std::string Endpoint::AddressText() const {
  char text[INET6_ADDRSTRLEN] = "";
  const void* bytes = &address_.v4.sin_addr;
  if (family() == AF_INET6) bytes = &address_.v6.sin6_addr;
  inet_ntop(family(), bytes, text, sizeof(text));
  return text;
}

Endpoint Endpoint::WithPort(uint16_t port) const {
  Endpoint other = *this;
  (family() == AF_INET6 ? other.address_.v6.sin6_port : other.address_.v4.sin_port) = htons(port);
  return other;
}

std::vector<Endpoint> ResolveHost(const std::string& host, base::TimeTicks deadline,
                                  const StopSignal& stop) {
  if (host.empty() || stop.is_raised()) return {};
  if (auto literal = AskSystem(host, AI_NUMERICHOST); !literal.empty()) return literal;

  const auto lookup = std::make_shared<Lookup>();
  const auto look_up = [lookup, host] {
    std::vector<Endpoint> found = AskSystem(host, 0);
    std::lock_guard hold(lookup->mutex);
    lookup->endpoints = std::move(found);
    eventfd_write(lookup->done.get(), 1);
  };
  if (!lookup->done.is_valid() || !zenmo::StartLookupThread("ResolveHost", look_up) ||
      !stop.WaitFor(lookup->done.get(), POLLIN, deadline)) {
    return {};
  }
  std::lock_guard hold(lookup->mutex);
  return lookup->endpoints;
}

}  // namespace playcore
