// The frame around a command that HTTP carries: kind, a zero, the payload's length
// and a checksum, ten bytes in all, and then the payload.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace zenmo_network::detail {

// The first byte of a frame, and the protocolVer of its message.
enum BodyKind : uint8_t {
  kCheckedBody = 0,    // as it is, with its CRC-32
  kScrambledBody = 1,  // by the table, from its CRC-32 on
  kLegacyBody = 50,    // a container with a checksum of its own
  kLegacyCheckedBody = 103,
  kPlainBody = 0xFF,  // no frame at all
};

struct BodyFrame {
  BodyKind kind;
  std::vector<uint8_t> data;
};

std::vector<uint8_t> BuildScrambledFrame(std::span<const uint8_t> payload);

// The body that answers a request of this kind; nothing for a kind that gets none.
std::optional<std::vector<uint8_t>> BuildAnswerBody(uint8_t request_kind,
                                                    std::span<const uint8_t> payload);

// Nothing for a body that is no frame, or fails its check.
std::optional<BodyFrame> DecodeBodyFrame(std::span<const uint8_t> body);

// A GET carries its body as the query "content=", in hexadecimal digits.
bool HasContentQuery(std::string_view uri);
std::optional<std::vector<uint8_t>> DecodeContentQuery(std::string_view uri);

}  // namespace zenmo_network::detail
