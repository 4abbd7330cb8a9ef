// Numbers as files and network protocols hold them: the highest byte first, at any
// address.
#pragma once

#include <cstddef>
#include <cstdint>

namespace zenmo {

template <class T>
T ReadBigEndian(const uint8_t* bytes) {
  uint64_t value = 0;
  for (size_t i = 0; i < sizeof(T); ++i) value = value << 8 | bytes[i];
  return static_cast<T>(value);
}

}  // namespace zenmo
