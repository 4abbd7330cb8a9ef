#include "peerhost/net_detect/download/detector_packets.h"

#include <type_traits>

#include "common/memory_reader.h"
#include "common/memory_writer.h"

namespace zenmo_network::detail {
namespace {

using zenmo::MemoryReader;
using zenmo::MemoryWriter;

// Numbers and hashes as they lie in memory, texts without length or end.
template <class... Fields>
std::vector<uint8_t> Packet(const Fields&... fields) {
  uint8_t buffer[1024];
  MemoryWriter writer(buffer, sizeof(buffer));
  const auto write = [&]<class Field>(const Field& field) {
    if constexpr (std::is_same_v<Field, std::string>) {
      writer.Write(field.data(), field.size());
    } else {
      writer.Write(field);
    }
  };
  (write(fields), ...);
  return {buffer, buffer + writer.length()};
}

// Behind a byte with its length.
std::string ShortText(const std::string& text) { return static_cast<char>(text.size()) + text; }

void Skip(MemoryReader* reader, size_t count) { reader->set_position(reader->position() + count); }

FileOwner ReadOwner(int32_t peer_id, MemoryReader* reader) {
  return {.peer_id = peer_id,
          .address = {reader->Read<uint32_t>(), reader->Read<uint16_t>()},
          .nat_type = reader->Read<uint8_t>(),
          .isp = reader->Read<uint8_t>(),
          .source_type = reader->Read<uint8_t>(),
          .download_type = reader->Read<uint8_t>()};
}

}  // namespace

std::vector<uint8_t> WriteLookupRequest(const Requester& from, const std::string& machine_id,
                                        uint16_t app_id, uint8_t padding) {
  const std::string tool = ShortText("net detect tool");
  return Packet(kLookupCommand, uint8_t{1}, from.client_version, from.user_id, uint16_t{0},
                uint8_t{1}, uint8_t{0}, uint16_t{0}, static_cast<uint16_t>(machine_id.size()),
                machine_id, app_id, from.nat_type, from.file_hash, tool, tool, uint32_t{0},
                uint8_t{0}, uint8_t{0}, ShortText("0"), uint8_t{3},
                ShortText(std::string(padding, '\0')));
}

std::vector<uint8_t> WriteChecksumRequest(const Requester& from) {
  return Packet(kChecksumCommand, from.file_hash, uint32_t{0}, from.user_id, uint32_t{0},
                from.nat_type, uint8_t{0}, uint8_t{0}, from.client_version, uint8_t{0});
}

std::vector<uint8_t> WriteCallMe(const Requester& from, zenmo::SocketAddress own_address,
                                 int32_t peer_id) {
  return Packet(kCallMeCommand, from.file_hash, uint32_t{0}, from.user_id, own_address.ip,
                own_address.port, peer_id, uint32_t{0}, uint8_t{0}, uint8_t{0}, from.client_version,
                uint8_t{0});
}

std::optional<LookupReply> ReadLookupReply(std::span<const uint8_t> bytes) {
  MemoryReader reader(bytes.data(), bytes.size());
  Skip(&reader, 3);  // the command and a byte
  LookupReply reply;
  reply.file_hash = reader.Read<base::MD5Digest>();
  reply.result = reader.Read<uint16_t>();
  reply.error_bitmap = reader.Read<int32_t>();
  if (reply.succeeded()) {
    reply.owner_count = reader.Read<uint16_t>();
    while (reply.owners.size() < reply.owner_count && reader.position() < bytes.size()) {
      const auto peer_id = reader.Read<int32_t>();
      if (peer_id < 0) break;
      reply.owners.push_back(ReadOwner(peer_id, &reader));
    }
    reply.more_results = reader.Read<uint8_t>();
  }
  // The position passes the end when a field does.
  if (reader.position() > bytes.size()) return std::nullopt;
  return reply;
}

}  // namespace zenmo_network::detail
