#include "common/scramble.h"

#include <zlib.h>

#include <array>
#include <string_view>

#include "platform/base/settings.h"

namespace zenmo {
namespace {

// The bytes 0, 1, 2 and so on, unless the setting has others.
template <size_t size>
std::array<uint8_t, size> ReadSetting(std::string_view name) {
  std::array<uint8_t, size> bytes;
  for (size_t i = 0; i < size; ++i) bytes[i] = static_cast<uint8_t>(i);
  base::GetHexSetting(name, bytes);
  return bytes;
}

// [n][b] is what the byte b adds to the CRC when n more bytes follow it. The
// polynomial is 0x1021, reflected.
constexpr auto kCrc16Slices = [] {
  std::array<std::array<uint16_t, 256>, 8> slices{};
  for (size_t byte = 0; byte < 256; ++byte) {
    auto crc = static_cast<uint16_t>(byte);
    for (auto& slice : slices) {
      for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0x8408 : 0);
      slice[byte] = crc;
    }
  }
  return slices;
}();

// Eight bytes at a time (slicing-by-8): a relay checks or makes three of these for
// every message.
uint16_t Crc16(std::span<const uint8_t> bytes) {
  const auto& slice = kCrc16Slices;
  uint16_t crc = 0xFFFF;
  for (; bytes.size() >= 8; bytes = bytes.subspan(8)) {
    crc = slice[7][bytes[0] ^ (crc & 0xFF)] ^ slice[6][bytes[1] ^ crc >> 8] ^ slice[5][bytes[2]] ^
          slice[4][bytes[3]] ^ slice[3][bytes[4]] ^ slice[2][bytes[5]] ^ slice[1][bytes[6]] ^
          slice[0][bytes[7]];
  }
  for (const uint8_t byte : bytes) crc = crc >> 8 ^ slice[0][byte ^ (crc & 0xFF)];
  return crc;
}

}  // namespace

uint32_t Crc32(std::span<const uint8_t> bytes) {
  return ~static_cast<uint32_t>(crc32_z(0, bytes.data(), bytes.size()));
}

void ApplyScrambleKey(std::span<uint8_t> bytes) {
  static const auto key = ReadSetting<16>("SCRAMBLE_KEY");
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] ^= key[i % key.size()];
}

uint16_t ScrambleBuffer(std::span<uint8_t> bytes) {
  ApplyScrambleKey(bytes);
  return Crc16(bytes);
}

uint16_t UnscrambleBuffer(std::span<uint8_t> bytes) {
  const uint16_t crc = Crc16(bytes);
  ApplyScrambleKey(bytes);
  return crc;
}

void ApplyScrambleTable(std::span<uint8_t> bytes, uint32_t start) {
  static const auto table = ReadSetting<1024>("SCRAMBLE_TABLE");
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] ^= table[(start + i) % table.size()];
}

uint32_t CrcTableScramble(std::span<uint8_t> bytes) {
  const uint32_t crc = Crc32(bytes);
  ApplyScrambleTable(bytes, crc);
  return crc;
}

bool CrcTableUnscramble(std::span<uint8_t> bytes, uint32_t crc) {
  ApplyScrambleTable(bytes, crc);
  return Crc32(bytes) == crc;
}

}  // namespace zenmo
