// Checksums of datagrams and the scrambling of their bytes.
//
// Two schemes: a 16-byte key with a checksum over the scrambled bytes, and a
// table of 1024 bytes that is entered where the checksum of the plain bytes
// says. Servers, peers and existing lyric files need the real key and table, the
// defaults serve tests: the settings SCRAMBLE_KEY and SCRAMBLE_TABLE, 32 and 2048
// hexadecimal digits. They are read once.
#pragma once

#include <cstdint>
#include <span>

namespace zenmo {

// The reflected CRC-32 without its last inversion; 0xFFFFFFFF for no bytes.
uint32_t Crc32(std::span<const uint8_t> bytes);

// XOR with the key, in place: its own inverse.
void ApplyScrambleKey(std::span<uint8_t> bytes);

// Both work in place and give the CRC-16 of the scrambled bytes.
uint16_t ScrambleBuffer(std::span<uint8_t> bytes);
uint16_t UnscrambleBuffer(std::span<uint8_t> bytes);

// XOR with the table from `start` on, in place: its own inverse.
void ApplyScrambleTable(std::span<uint8_t> bytes, uint32_t start);

// Gives the CRC-32 of the plain bytes, which is what unscrambling starts from.
uint32_t CrcTableScramble(std::span<uint8_t> bytes);
// False when the result has another CRC-32.
bool CrcTableUnscramble(std::span<uint8_t> bytes, uint32_t crc);

}  // namespace zenmo
