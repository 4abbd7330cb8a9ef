// The messages of the peer-download test. Each begins with its id and the file's hash; numbers
// have their lowest byte first, and a field past the end reads as zero.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/base/md5.h"

namespace p2p_test {

using Bytes = std::span<const uint8_t>;

enum PeerMessageId : uint16_t {
  kDataBlock = 6,
  kChecksumAnswer = 51,
  kBlockRequest = 52,
  kLookupAnswer = 299,
};

// A user who has the file. Only the provider is looked at.
struct OwnerRecord {
  uint32_t first = 0;
  uint32_t second = 0;
  uint16_t third = 0;
  uint8_t fourth = 0;
  uint8_t provider = 0;
};
static_assert(sizeof(OwnerRecord) == 12);

struct LookupAnswer {
  std::vector<OwnerRecord> owners;  // those that stand whole in the message
  bool more_owners = false;
};

struct ChecksumAnswer {
  uint32_t file_size = 0;
  uint32_t peer_id = 0;
  bool has_file = false;
  std::wstring file_name;
};

struct DataBlock {
  uint32_t peer_id = 0;
  uint32_t block_id = 0;
  int16_t block_size = 0;
};

base::MD5Digest ReadFileHash(Bytes message);
// None for an answer that isn't tagged as a list of owners.
std::optional<LookupAnswer> ReadLookupAnswer(Bytes message);
ChecksumAnswer ReadChecksumAnswer(Bytes message);
DataBlock ReadDataBlock(Bytes message);

// For the first 16 blocks.
std::vector<uint8_t> WriteBlockRequest(const base::MD5Digest& hash, uint32_t user_id);

}  // namespace p2p_test
