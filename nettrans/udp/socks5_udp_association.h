// An agreement with a SOCKS5 proxy to relay datagrams. It holds as long as the
// TCP connection that it was made over, and so as long as this object.
#pragma once

#include <atomic>
#include <memory>

#include "nettrans/proxy/proxy_settings.h"
#include "platform/base/files.h"

namespace zenmo_network::detail {

class Socks5UdpAssociation {
 public:
  // Null when the proxy can't be reached, refuses, or lets one of its answers
  // wait for 3 seconds, and soon after `stopping` has become true.
  static std::unique_ptr<Socks5UdpAssociation> Open(const ProxySettings& proxy,
                                                    const std::atomic<bool>& stopping);

  // Where datagrams go, and come from.
  zenmo::SocketAddress relay() const { return relay_; }
  // False once the proxy has closed the connection, or has been out of reach for a minute.
  bool IsAlive() const;

 private:
  Socks5UdpAssociation(base::ScopedFD connection, zenmo::SocketAddress relay)
      : connection_(std::move(connection)), relay_(relay) {}

  const base::ScopedFD connection_;
  const zenmo::SocketAddress relay_;
};

}  // namespace zenmo_network::detail
