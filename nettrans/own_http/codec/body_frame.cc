#include "nettrans/own_http/codec/body_frame.h"

#include <algorithm>

#include "common/little_endian.h"
#include "common/scramble.h"
#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

using Bytes = std::vector<uint8_t>;

constexpr size_t kLengthAt = 2;
constexpr size_t kChecksumAt = 6;
constexpr size_t kPayloadAt = 10;

// A legacy container: a letter, and the CRC-32 of all that follows it.
constexpr size_t kContainerCheckedAt = 5;
constexpr size_t kLongContainerDataAt = 16;

Bytes BuildFrame(BodyKind kind, std::span<const uint8_t> payload) {
  Bytes frame(kPayloadAt + payload.size());
  const std::span<uint8_t> copy = std::span(frame).subspan(kPayloadAt);
  std::ranges::copy(payload, copy.begin());
  const uint32_t checksum = kind == kScrambledBody ? zenmo::CrcTableScramble(copy)
                            : kind == kLegacyBody  ? 0
                                                   : zenmo::Crc32(copy);
  frame[0] = kind;
  zenmo::WriteLittleEndian(&frame[kLengthAt], static_cast<uint32_t>(payload.size()));
  zenmo::WriteLittleEndian(&frame[kChecksumAt], checksum);
  return frame;
}

std::optional<BodyFrame> OpenLegacyContainer(std::span<const uint8_t> container) {
  if (container.size() < kContainerCheckedAt) return std::nullopt;
  const std::span<const uint8_t> checked = container.subspan(kContainerCheckedAt);
  if (zenmo::Crc32(checked) != zenmo::ReadLittleEndian<uint32_t>(&container[1])) {
    return std::nullopt;
  }
  const uint8_t letter = container[0];
  if (letter == '<' && container.size() >= kLongContainerDataAt) {
    return BodyFrame{kLegacyBody, {container.begin() + kLongContainerDataAt, container.end()}};
  }
  if (letter != '2' && letter != '3') return std::nullopt;
  // These two letters stand for the 16-bit word that the data begins with.
  Bytes data(2 + checked.size());
  data[0] = letter == '2' ? 6 : 90;
  std::ranges::copy(checked, data.begin() + 2);
  return BodyFrame{kLegacyBody, std::move(data)};
}

std::optional<std::string_view> FindContentQuery(std::string_view uri) {
  constexpr std::string_view kName = "content=";
  for (size_t at = uri.find(kName, 1); at != uri.npos; at = uri.find(kName, at + 1)) {
    if (uri[at - 1] != '?' && uri[at - 1] != '&') continue;
    const std::string_view value = uri.substr(at + kName.size());
    return value.substr(0, value.find('&'));
  }
  return std::nullopt;
}

}  // namespace

Bytes BuildScrambledFrame(std::span<const uint8_t> payload) {
  return BuildFrame(kScrambledBody, payload);
}

std::optional<Bytes> BuildAnswerBody(uint8_t request_kind, std::span<const uint8_t> payload) {
  switch (request_kind) {
    case kCheckedBody: return Bytes(payload.begin(), payload.end());
    case kScrambledBody:
    case kLegacyBody:
    case kLegacyCheckedBody: return BuildFrame(static_cast<BodyKind>(request_kind), payload);
  }
  return std::nullopt;
}

std::optional<BodyFrame> DecodeBodyFrame(std::span<const uint8_t> body) {
  if (body.size() < kPayloadAt) return std::nullopt;
  const std::span<const uint8_t> payload = body.subspan(kPayloadAt);
  if (zenmo::ReadLittleEndian<uint32_t>(&body[kLengthAt]) != payload.size()) return std::nullopt;
  const auto checksum = zenmo::ReadLittleEndian<uint32_t>(&body[kChecksumAt]);
  const auto kind = static_cast<BodyKind>(body[0]);
  if (kind == kLegacyBody && checksum == 0) return OpenLegacyContainer(payload);
  if (kind != kCheckedBody && kind != kScrambledBody) return std::nullopt;

  BodyFrame frame{kind, {payload.begin(), payload.end()}};
  const bool sound = kind == kScrambledBody ? zenmo::CrcTableUnscramble(frame.data, checksum)
                                            : zenmo::Crc32(frame.data) == checksum;
  if (!sound) return std::nullopt;
  return frame;
}

bool HasContentQuery(std::string_view uri) { return FindContentQuery(uri).has_value(); }

std::optional<Bytes> DecodeContentQuery(std::string_view uri) {
  const std::optional<std::string_view> digits = FindContentQuery(uri);
  Bytes bytes;
  if (!digits || (!digits->empty() && !base::HexStringToBytes(*digits, &bytes))) {
    return std::nullopt;
  }
  return bytes;
}

}  // namespace zenmo_network::detail
