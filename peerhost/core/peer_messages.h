// What a peer is asked for a file, and what it answers. Numbers have their lowest byte first.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/base/md5.h"

namespace zenmo_network {

// Each begins with this word and the file's hash.
enum PeerMessageId : uint16_t {
  kBlockReplyCommand = 6,
  kChecksumReplyCommand = 51,
  kBlockCommand = 52,
};

// A peer may send any other number.
enum class ChecksumResult : uint8_t { kAllow, kNotExist, kDeny, kNoReply };

struct ChecksumReply {
  base::MD5Digest file_hash = {};
  int32_t file_size = 0;
  int32_t peer_id = 0;
  ChecksumResult result = ChecksumResult::kNoReply;
  std::wstring file_name = {};
};

// The block's data follows, unread.
struct BlockReply {
  base::MD5Digest file_hash = {};
  int32_t peer_id = 0;
  uint32_t block = 0;
  uint16_t size = 0;
};

// None for a reply that is shorter than its fields.
std::optional<ChecksumReply> ReadChecksumReply(std::span<const uint8_t> bytes);
std::optional<BlockReply> ReadBlockReply(std::span<const uint8_t> bytes, bool over_http);

// For 255 blocks at most.
std::vector<uint8_t> WriteBlockRequest(const base::MD5Digest& file_hash, uint32_t user_id,
                                       const std::vector<uint32_t>& blocks);

}  // namespace zenmo_network
