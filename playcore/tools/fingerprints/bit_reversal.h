// The order in which an in-place FFT takes its input, or leaves its output.
#pragma once

#include <array>
#include <cstdint>

namespace playcore {

// Element i is i with its bits in reverse order. `kSize` is a power of two.
template <int kSize>
inline constexpr std::array<uint16_t, kSize> kBitReversal = [] {
  std::array<uint16_t, kSize> order{};
  for (int i = 1; i < kSize; ++i) order[i] = order[i / 2] / 2 + i % 2 * (kSize / 2);
  return order;
}();

}  // namespace playcore
