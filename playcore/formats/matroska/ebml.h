// EBML, the binary form of Matroska files: elements of an id, a size and as many
// bytes, which are a value or more elements.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace playcore {

using Bytes = std::span<const uint8_t>;

// Takes a number off the front, whose first byte tells how many bytes it has.
// Nothing when it is cut off.
std::optional<uint64_t> TakeEbmlNumber(Bytes* bytes);

struct EbmlHead {
  static constexpr uint64_t kUnknownSize = UINT64_MAX;

  uint32_t id;
  uint64_t size;  // of what follows
};
std::optional<EbmlHead> TakeEbmlHead(Bytes* bytes);

// An element in memory. One that isn't there is like one without data: 0, "".
struct EbmlElement {
  uint32_t id = 0;
  Bytes data;

  uint64_t Unsigned() const;
  double Float() const;
  std::string Text() const;

  // The first one with this id.
  EbmlElement Child(uint32_t id) const;
};

// Takes an element off the front. Nothing at the end, and where the data is damaged.
std::optional<EbmlElement> TakeEbmlElement(Bytes* bytes);

}  // namespace playcore
