// Sizes in Xiph lacing: a run of 255 and a smaller byte, added up.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace playcore {

// Takes one size off the front. Nothing when it is cut off.
inline std::optional<uint64_t> TakeXiphSize(std::span<const uint8_t>* bytes) {
  uint64_t size = 0;
  for (size_t i = 0; i < bytes->size(); ++i) {
    size += (*bytes)[i];
    if ((*bytes)[i] == 255) continue;
    *bytes = bytes->subspan(i + 1);
    return size;
  }
  return std::nullopt;
}

}  // namespace playcore
