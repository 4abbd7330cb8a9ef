// Each byte with its bits in the opposite order: one-bit audio is stored both ways.
#pragma once

#include <array>
#include <cstdint>

namespace playcore {

inline constexpr std::array<uint8_t, 256> kReversedBits = [] {
  std::array<uint8_t, 256> table{};
  for (int byte = 0; byte < 256; ++byte) {
    for (int bit = 0; bit < 8; ++bit) table[byte] |= (byte >> bit & 1) << (7 - bit);
  }
  return table;
}();

}  // namespace playcore
