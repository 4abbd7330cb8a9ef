/*
 * Decodes numbers, heads and whole elements from the front of a span, and moves the span behind
 * what was taken. Elements point into the caller's bytes, so these must outlive them. When a head
 * or an element fails, the span may already have moved, so a loop over elements has to stop there.
 */
#include "playcore/formats/matroska/ebml.h"

#include <algorithm>
#include <bit>

namespace playcore {

std::optional<uint64_t> TakeEbmlNumber(Bytes* bytes) {
  if (bytes->empty() || bytes->front() == 0) return std::nullopt;
  const size_t length = std::countl_zero(bytes->front()) + 1;
  if (bytes->size() < length) return std::nullopt;
  // The zero bits in front of the first 1 give the length. 0x5F 0xFE has one, so two bytes: 0x1F
  // remains of the first, and the value is 0x1FFE.
  uint64_t value = bytes->front() & (0xFF >> length);
  for (uint8_t byte : bytes->subspan(1, length - 1)) value = value << 8 | byte;
  *bytes = bytes->subspan(length);
  return value;
}

std::optional<EbmlHead> TakeEbmlHead(Bytes* bytes) {
  // The first bit of a number only marks its length, but belongs to an id. A size
  // of nothing but ones is unknown.
  auto marker = [bytes](size_t before) { return uint64_t{1} << 7 * (before - bytes->size()); };
  const size_t all = bytes->size();
  const auto id = TakeEbmlNumber(bytes);
  // A marker above bit 28 means an id of more than four bytes, which marked_id couldn't hold.
  if (!id || marker(all) > uint64_t{1} << 28) return std::nullopt;
  const uint32_t marked_id = static_cast<uint32_t>(*id | marker(all));
  const size_t rest = bytes->size();
  const auto size = TakeEbmlNumber(bytes);
  if (!size) return std::nullopt;
  // A single byte 0xFF gives 127, and its marker is 128, so the size is unknown.
  return EbmlHead{marked_id, *size == marker(rest) - 1 ? EbmlHead::kUnknownSize : *size};
}

uint64_t EbmlElement::Unsigned() const {
  uint64_t value = 0;
  for (uint8_t byte : data) value = value << 8 | byte;
  return value;
}

double EbmlElement::Float() const {
  if (data.size() == 4) return std::bit_cast<float>(static_cast<uint32_t>(Unsigned()));
  return data.size() == 8 ? std::bit_cast<double>(Unsigned()) : 0;
}

std::string EbmlElement::Text() const {
  return std::string(data.begin(), std::ranges::find(data, 0));
}

EbmlElement EbmlElement::Child(uint32_t id) const {
  for (Bytes rest = data; const auto child = TakeEbmlElement(&rest);) {
    if (child->id == id) return *child;
  }
  return {};
}

std::optional<EbmlElement> TakeEbmlElement(Bytes* bytes) {
  const auto head = TakeEbmlHead(bytes);
  // An unknown size is the largest number there is, so it fails here too.
  if (!head || head->size > bytes->size()) return std::nullopt;
  const EbmlElement element{head->id, bytes->first(head->size)};
  *bytes = bytes->subspan(head->size);
  return element;
}

}  // namespace playcore
