// The bytes that a client has made of the server's packets, until its caller has read them.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "playcore/sources/protocols/protocol_stream.h"
#include "playcore/sources/protocols/transport/connection.h"

namespace playcore {

class PacketBuffer {
 public:
  void Add(std::string_view bytes) { bytes_ += bytes; }
  // With zeros up to the packet size. False for a longer packet.
  bool AddPadded(std::string_view packet, size_t packet_size);

  // ProtocolStream::Read. What is left over comes first; as long as there is room for more and
  // the client isn't finished, `receive` is called. It adds a packet or finishes the client, and
  // answers false for a failure. That is final, and is told when no bytes are left.
  // Only the first byte is waited for: further packets are taken if the connection has them.
  int Read(void* buffer, int size, const ProtocolStream& client, Connection* connection,
           const std::function<bool()>& receive);

 private:
  std::string bytes_;
  size_t handed_out_ = 0;
  bool failed_ = false;
};

}  // namespace playcore
