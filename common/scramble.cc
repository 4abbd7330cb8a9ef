#include "common/scramble.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <boost/crc.hpp>
#include <vector>

#include "platform/base/numbers.h"
#include "platform/base/settings.h"

namespace zenmo {
namespace {

using Table = std::array<uint8_t, 1024>;

Table ReadTable() {
  Table table;
  for (size_t i = 0; i < table.size(); ++i) table[i] = static_cast<uint8_t>(i);
  std::vector<uint8_t> bytes;
  if (base::HexStringToBytes(base::GetSetting("SCRAMBLE_TABLE", ""), &bytes) &&
      bytes.size() == table.size()) {
    std::copy(bytes.begin(), bytes.end(), table.begin());
  }
  return table;
}

uint16_t Crc16(std::span<const uint8_t> bytes) {
  boost::crc_optimal<16, 0x1021, 0xFFFF, 0, true, true> crc;
  crc.process_bytes(bytes.data(), bytes.size());
  return crc.checksum();
}

void ApplyTable(std::span<uint8_t> bytes, uint32_t start) {
  static const Table table = ReadTable();
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] ^= table[(start + i) % table.size()];
}

}  // namespace

uint32_t Crc32(std::span<const uint8_t> bytes) {
  return ~static_cast<uint32_t>(crc32_z(0, bytes.data(), bytes.size()));
}

void ApplyScrambleKey(std::span<uint8_t> bytes) {
  static const std::array<uint8_t, 16> key = base::GetScrambleKey();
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

uint32_t CrcTableScramble(std::span<uint8_t> bytes) {
  const uint32_t crc = Crc32(bytes);
  ApplyTable(bytes, crc);
  return crc;
}

bool CrcTableUnscramble(std::span<uint8_t> bytes, uint32_t crc) {
  ApplyTable(bytes, crc);
  return Crc32(bytes) == crc;
}

}  // namespace zenmo
