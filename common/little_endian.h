// Numbers as wire records hold them: the lowest byte first, at any address.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

namespace zenmo {

static_assert(std::endian::native == std::endian::little);

template <class T>
T ReadLittleEndian(const uint8_t* bytes) {
  T value;
  std::memcpy(&value, bytes, sizeof(value));
  return value;
}

template <class T>
void WriteLittleEndian(uint8_t* bytes, T value) {
  std::memcpy(bytes, &value, sizeof(value));
}

}  // namespace zenmo
