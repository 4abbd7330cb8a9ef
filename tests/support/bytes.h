// Bytes in strings, for the files and packets that tests put together. They use no code of
// the readers that they are meant for.
#pragma once

#include <cstdint>
#include <random>
#include <string>

namespace test {

// Numbers of `size` bytes.
inline std::string LittleEndian(uint64_t value, int size) {
  std::string bytes;
  for (int i = 0; i < size; ++i, value >>= 8) bytes += static_cast<char>(value);
  return bytes;
}

inline std::string BigEndian(uint64_t value, int size) {
  const std::string bytes = LittleEndian(value, size);
  return {bytes.rbegin(), bytes.rend()};
}

// The same in every run. They don't compress.
inline std::string RandomBytes(size_t size) {
  std::minstd_rand random;
  std::string bytes(size, '\0');
  for (char& byte : bytes) byte = static_cast<char>(random() >> 8);
  return bytes;
}

}  // namespace test
