// What the readers of one-bit audio share about bytes and times.
#pragma once

#include <algorithm>
#include <cstdint>

namespace playcore {

// Ones and zeros by turns.
inline constexpr uint8_t kDsdSilence = 0xAA;

// The most significant byte first.
template <class T>
T ReadBigEndian(const uint8_t* bytes) {
  uint64_t value = 0;
  for (size_t i = 0; i < sizeof(T); ++i) value = value << 8 | bytes[i];
  return static_cast<T>(value);
}

// In units of 100 ns, held at the limit of the type.
inline int64_t DsdTime(double seconds) {
  return static_cast<int64_t>(std::min(seconds * 10'000'000, 9e18));
}

}  // namespace playcore
