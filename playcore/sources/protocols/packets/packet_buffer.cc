/*
 * Keeps the file bytes between a client's packets and its caller's reads; handed_out_ marks how
 * much of bytes_ the caller has.
 */
#include "playcore/sources/protocols/packets/packet_buffer.h"

namespace playcore {

bool PacketBuffer::AddPadded(std::string_view packet, size_t packet_size) {
  // Checked first, or the subtraction below would wrap around.
  if (packet.size() > packet_size) return false;
  bytes_.append(packet).append(packet_size - packet.size(), 0);
  return true;
}

int PacketBuffer::Read(void* buffer, int size, const ProtocolStream& client, Connection* connection,
                       const std::function<bool()>& receive) {
  if (size <= 0) return -1;
  const auto wants_more = [&] {
    return bytes_.size() - handed_out_ < static_cast<size_t>(size) && !failed_ &&
           !client.is_finished();
  };
  // Bytes handed out are dropped here and not after each read, so leftovers that suffice aren't
  // moved.
  if (wants_more()) {
    bytes_.erase(0, handed_out_);
    handed_out_ = 0;
  }
  while (wants_more() && (bytes_.empty() || connection->WaitReadable({}))) failed_ = !receive();
  const size_t count = bytes_.copy(static_cast<char*>(buffer), size, handed_out_);
  handed_out_ += count;
  return count == 0 && failed_ ? -1 : static_cast<int>(count);
}

}  // namespace playcore
