#include "common/scramble.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <boost/crc.hpp>
#include <cstdlib>
#include <numeric>
#include <string>
#include <string_view>
#include <vector>

namespace zenmo {
namespace {

std::vector<uint8_t> Bytes(std::string_view text) { return {text.begin(), text.end()}; }

// They are read once, so another process reads them.
TEST(ScrambleDeathTest, TakesKeyAndTableFromTheSettings) {
  const auto scramble = [] {
    setenv("ZENMO_SCRAMBLE_KEY", "F0F1F2F3F4F5F6F7F8F9FAFBFCFDFEFF", 1);
    setenv("ZENMO_SCRAMBLE_TABLE", std::string(2048, '1').c_str(), 1);
    uint8_t byte = 0;
    ApplyScrambleKey({&byte, 1});
    ApplyScrambleTable({&byte, 1}, 0);
    _exit(byte);
  };
  EXPECT_EXIT(scramble(), testing::ExitedWithCode(0xF0 ^ 0x11), "");
}

// Both checksums have a catalogue value for these digits.
TEST(Scramble, ChecksumsAreTheCataloguesOwn) {
  EXPECT_EQ(Crc32(Bytes("123456789")), 0x340BC6D9u);
  EXPECT_EQ(Crc32({}), 0xFFFFFFFFu);
  std::vector<uint8_t> digits = Bytes("123456789");
  EXPECT_EQ(UnscrambleBuffer(digits), 0x6F91);
}

TEST(Scramble, Crc16AgreesWithAnotherImplementationAtEveryLength) {
  std::vector<uint8_t> bytes;
  while (bytes.size() < 300) {
    boost::crc_optimal<16, 0x1021, 0xFFFF, 0, true, true> oracle;
    oracle.process_bytes(bytes.data(), bytes.size());
    ASSERT_EQ(UnscrambleBuffer(bytes), oracle.checksum()) << bytes.size();
    bytes.push_back(static_cast<uint8_t>(oracle.checksum()));
  }
}

TEST(Scramble, ComesBackWithItsChecksum) {
  std::vector<uint8_t> plain(3000);
  std::iota(plain.begin(), plain.end(), 7);

  std::vector<uint8_t> bytes = plain;
  uint16_t crc16 = ScrambleBuffer(bytes);
  EXPECT_EQ(bytes[17], plain[17] ^ 1);
  EXPECT_EQ(UnscrambleBuffer(bytes), crc16);
  EXPECT_EQ(bytes, plain);

  uint32_t crc32 = CrcTableScramble(bytes);
  EXPECT_EQ(bytes[1500], plain[1500] ^ static_cast<uint8_t>((crc32 + 1500) % 1024));
  std::vector<uint8_t> damaged = bytes;
  damaged[5] ^= 1;
  EXPECT_FALSE(CrcTableUnscramble(damaged, crc32));
  EXPECT_TRUE(CrcTableUnscramble(bytes, crc32));
  EXPECT_EQ(bytes, plain);
}

}  // namespace
}  // namespace zenmo
