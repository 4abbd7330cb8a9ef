// The owners of a file, as the look-up servers tell them to the peer-download test. Numbers have
// their lowest byte first, and a field past the end reads as zero.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/base/md5.h"

namespace p2p_test {

using Bytes = std::span<const uint8_t>;

inline constexpr int32_t kLookupAnswer = 299;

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

// Of any message that the test gets.
base::MD5Digest ReadFileHash(Bytes message);
// None for an answer that isn't tagged as a list of owners.
std::optional<LookupAnswer> ReadLookupAnswer(Bytes message);

}  // namespace p2p_test
