// A UDP socket through which a test plays a server, a relay or a peer, step by step.
#pragma once

#include <string>

#include "common/socket_address.h"
#include "platform/base/files.h"

namespace nettrans_testing {

// Bytes are written as "31 01 65". This makes such a text of them, and them of the text.
std::string ToHex(const void* bytes, size_t size);
std::string FromHex(const std::string& hex);
// The six bytes of an address and its port in a packet.
std::string ToHex(zenmo::SocketAddress address);

zenmo::SocketAddress Address(const char* ip, int port);

// Waits throw after half a minute.
class Endpoint {
 public:
  struct Datagram {
    zenmo::SocketAddress sender;
    std::string hex;
    uint8_t frame = 0;  // its first byte
    uint64_t serial = 0;
  };

  explicit Endpoint(const char* ip = "127.0.0.1", int port = 0);

  zenmo::SocketAddress address() const { return address_; }

  // A payload, in a frame.
  void Send(zenmo::SocketAddress to, const std::string& hex, uint64_t serial = 0) const;
  void Answer(const Datagram& request, const std::string& hex) const {
    Send(request.sender, hex, request.serial);
  }
  Datagram Receive() const;
  // Skips those that begin otherwise.
  Datagram ReceiveNext(const std::string& beginning) const;

  // Without a frame.
  void SendRaw(zenmo::SocketAddress to, const std::string& hex) const;
  Datagram ReceiveRaw() const;

  // Whether nothing waits to be received.
  bool IsQuiet() const;

 private:
  void SendBytes(zenmo::SocketAddress to, const void* bytes, size_t size) const;

  const base::ScopedFD socket_;
  zenmo::SocketAddress address_;
};

}  // namespace nettrans_testing
