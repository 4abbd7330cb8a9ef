/*
 * Reads peers' replies and writes block requests field by field, in the order they have on the
 * wire. The readers take all fields first and compare the position with the length once at the
 * end, so a short reply is refused as a whole.
 */
#include "peerhost/core/peer_messages.h"

#include "common/gbk.h"
#include "common/memory_reader.h"
#include "common/memory_writer.h"

namespace zenmo_network {
namespace {

using zenmo::MemoryReader;

void Skip(MemoryReader* reader, size_t count) { reader->set_position(reader->position() + count); }

}  // namespace

// The reader's position passes the end when a field does.

std::optional<ChecksumReply> ReadChecksumReply(std::span<const uint8_t> bytes) {
  MemoryReader reader(bytes.data(), bytes.size());
  Skip(&reader, sizeof(PeerMessageId));
  ChecksumReply reply;
  reply.file_hash = reader.Read<base::MD5Digest>();
  reply.file_size = reader.Read<int32_t>();
  reply.peer_id = reader.Read<int32_t>();
  Skip(&reader, 1);
  reply.result = reader.Read<ChecksumResult>();
  std::string name(reader.Read<uint8_t>(), '\0');
  reader.Read(name.data(), name.size());
  // Tested before the name is converted, so a cut name is never decoded. The fields before it take
  // 29 bytes, so a name of 5 bytes needs a reply of at least 34.
  if (reader.position() > bytes.size()) return std::nullopt;
  reply.file_name = zenmo::FromGbk(name);
  return reply;
}

std::optional<BlockReply> ReadBlockReply(std::span<const uint8_t> bytes, bool over_http) {
  MemoryReader reader(bytes.data(), bytes.size());
  Skip(&reader, sizeof(PeerMessageId));
  BlockReply reply;
  reply.file_hash = reader.Read<base::MD5Digest>();
  reply.peer_id = reader.Read<int32_t>();
  Skip(&reader, 1);
  if (over_http) Skip(&reader, 6);  // index and size come twice, and the second ones count
  reply.block = reader.Read<uint32_t>();
  reply.size = reader.Read<uint16_t>();
  // Bytes left over are no error, since the block's data follows. The header takes 29 bytes, or 35
  // over HTTP.
  if (reader.position() > bytes.size()) return std::nullopt;
  return reply;
}

std::vector<uint8_t> WriteBlockRequest(const base::MD5Digest& file_hash, uint32_t user_id,
                                       const std::vector<uint32_t>& blocks) {
  // Enough for the largest request: 24 bytes of fields and 255 blocks of 4 bytes make 1044.
  uint8_t buffer[2048];
  zenmo::MemoryWriter writer(buffer, sizeof(buffer));
  writer.Write(kBlockCommand);
  writer.Write(file_hash);
  writer.Write(user_id);
  writer.Write(uint8_t{0});
  // The count has a single byte, hence the limit of 255: 256 would be written as 0.
  writer.Write(static_cast<uint8_t>(blocks.size()));
  for (const uint32_t block : blocks) writer.Write(block);
  return {buffer, buffer + writer.length()};
}

}  // namespace zenmo_network
