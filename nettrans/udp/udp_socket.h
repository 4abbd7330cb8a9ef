// A UDP socket, perhaps behind a SOCKS5 relay.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>

#include "common/socket_address.h"
#include "platform/base/files.h"

namespace zenmo_network::detail {

// Any thread sends; one thread receives.
class UdpSocket {
 public:
  // In front of each datagram to and from a relay: three zeros, the kind of the
  // address (1 is IPv4), the address and its port.
  static constexpr size_t kRelayHeader = 10;

  // On the port, or the next one that is free and allowed; null when there is none. Port 0
  // is any.
  static std::shared_ptr<UdpSocket> Open(uint16_t port);
  // One that may broadcast, on the first of the ports that is free.
  static std::shared_ptr<UdpSocket> OpenForBroadcasts(std::span<const uint16_t> ports);

  int descriptor() const { return socket_.get(); }
  uint16_t port() const { return port_; }

  // From now on everything goes through the relay, and comes from it.
  void SetRelay(zenmo::SocketAddress relay) { relay_ = relay; }

  // False for no data and for the address 0.0.0.0, which would be this machine.
  bool SendTo(zenmo::SocketAddress to, std::span<const uint8_t> data) const;

  // False when no datagram waits. `data` lies in the buffer; it is empty for a
  // datagram that was longer than the buffer, or that didn't come from the relay.
  bool ReceiveFrom(std::span<uint8_t> buffer, zenmo::SocketAddress* from,
                   std::span<const uint8_t>* data) const;

 private:
  UdpSocket(base::ScopedFD socket, uint16_t port) : socket_(std::move(socket)), port_(port) {}

  template <class Ports>
  static std::shared_ptr<UdpSocket> OpenFirstFree(const Ports& ports, int buffer_size);

  const base::ScopedFD socket_;
  const uint16_t port_;
  std::atomic<zenmo::SocketAddress> relay_{};
};

}  // namespace zenmo_network::detail
