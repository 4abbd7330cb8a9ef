#include "peerhost/p2p_test/lookup_answer.h"

#include <algorithm>

#include "common/memory_reader.h"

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

}  // namespace p2p_test
