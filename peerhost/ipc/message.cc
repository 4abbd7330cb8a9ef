#include "peerhost/include/message.h"

#include <atomic>

#include "common/little_endian.h"

namespace IPC {
namespace {

constexpr int32_t kInternalRouting = -2;
constexpr int32_t kControlRouting = 0x7FFFFFFF;
constexpr uint32_t kNormalPriority = 2;

// Tells messages apart in traces, nothing else reads it.
uint32_t NextReferenceNumber() {
  static std::atomic<uint32_t> next;
  return next++ & 0x3FFF;
}

uint32_t WordAt(std::string_view bytes, size_t offset) {
  return zenmo::ReadLittleEndian<uint32_t>(reinterpret_cast<const uint8_t*>(bytes.data() + offset));
}

}  // namespace

Message::Message(MessageType type) : Pickle(kHeaderSize) {
  uint8_t* const words = reinterpret_cast<uint8_t*>(header());
  zenmo::WriteLittleEndian(words + 4, type == kHello ? kInternalRouting : kControlRouting);
  zenmo::WriteLittleEndian<uint32_t>(words + 8, type);
  zenmo::WriteLittleEndian(words + 12, NextReferenceNumber() << 8 | kNormalPriority);
}

size_t Message::CompleteLength(std::string_view bytes) {
  if (bytes.size() < kHeaderSize) return 0;
  const uint64_t length = kHeaderSize + uint64_t{WordAt(bytes, 0)};
  return length <= bytes.size() ? length : 0;
}

bool Message::is_internal() const {
  return static_cast<int32_t>(HeaderWord(4)) == kInternalRouting &&
         (type() == kHello || type() == kHello - 1);
}

uint32_t Message::HeaderWord(size_t offset) const { return WordAt(data(), offset); }

}  // namespace IPC
