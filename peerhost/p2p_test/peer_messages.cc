#include "peerhost/p2p_test/peer_messages.h"

#include "common/gbk.h"
#include "common/memory_reader.h"
#include "common/memory_writer.h"

namespace p2p_test {
namespace {

template <class T>
T At(Bytes message, size_t offset) {
  zenmo::MemoryReader reader(message.data(), message.size());
  reader.set_position(offset);
  return reader.Read<T>();
}

}  // namespace

base::MD5Digest ReadFileHash(Bytes message) { return At<base::MD5Digest>(message, 2); }

std::optional<LookupAnswer> ReadLookupAnswer(Bytes message) {
  constexpr uint16_t kOwnersTag = 144;
  constexpr size_t kOwnersOffset = 33;
  if (At<uint16_t>(message, 29) != kOwnersTag) return std::nullopt;

  const size_t owners_end = kOwnersOffset + At<uint16_t>(message, 31) * sizeof(OwnerRecord);
  const size_t end = std::min(owners_end, message.size());
  LookupAnswer answer;
  for (size_t at = kOwnersOffset; at + sizeof(OwnerRecord) <= end; at += sizeof(OwnerRecord)) {
    answer.owners.push_back(At<OwnerRecord>(message, at));
  }
  answer.more_owners = At<uint8_t>(message, owners_end) != 0;
  return answer;
}

ChecksumAnswer ReadChecksumAnswer(Bytes message) {
  zenmo::MemoryReader reader(message.data(), message.size());
  reader.set_position(28);
  std::string name(reader.Read<uint8_t>(), '\0');
  name.resize(reader.Read(name.data(), name.size()));
  return {.file_size = At<uint32_t>(message, 18),
          .peer_id = At<uint32_t>(message, 22),
          .has_file = At<uint8_t>(message, 27) == 0,
          .file_name = zenmo::FromGbk(name)};
}

DataBlock ReadDataBlock(Bytes message) {
  return {.peer_id = At<uint32_t>(message, 18),
          .block_id = At<uint32_t>(message, 23),
          .block_size = At<int16_t>(message, 27)};
}

std::vector<uint8_t> WriteBlockRequest(const base::MD5Digest& hash, uint32_t user_id) {
  constexpr uint8_t kBlocks = 16;
  uint8_t buffer[1024];
  zenmo::MemoryWriter writer(buffer, sizeof(buffer));
  writer.Write(kBlockRequest);
  writer.Write(hash);
  writer.Write(user_id);
  writer.Write(uint8_t{0});
  writer.Write(kBlocks);
  for (uint32_t block = 0; block < kBlocks; ++block) writer.Write(block);
  return {buffer, buffer + writer.length()};
}

}  // namespace p2p_test
