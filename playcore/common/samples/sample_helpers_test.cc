/*
 * Checks the mixers, the volume functions and the block conversions against values worked out by
 * hand. The samples are small or at the ends of their range, where rounding, clamping and the byte
 * order show. Most expectations depend on the exact rounding, so a change from truncation to
 * rounding breaks them.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "playcore/common/samples/pcm_blocks.h"
#include "playcore/common/samples/sample_mixers.h"
#include "playcore/common/samples/sample_volume.h"

namespace playcore {
namespace {

using namespace std::string_literals;

TEST(SampleMixers, AddWithinTheirRange) {
  // 8000 * 4000 >> 15 is 976, and 12000 - 976 is 11024.
  EXPECT_EQ(MixS16Samples(8000, 4000), 11024);
  EXPECT_EQ(MixS16Samples(-8000, -4000), -11024);
  // The shift rounds down, so the negative product becomes -977, and 4000 + 977 is 4977.
  EXPECT_EQ(MixS16Samples(8000, -4000), 4977);
  EXPECT_EQ(MixS16Samples(0, -77), -77);
  EXPECT_EQ(MixS16Samples(-32768, -32768), -32768);
  // The corrected sum is 32768, one above the range, so this needs the clamp.
  EXPECT_EQ(MixS16Samples(32767, 32767), 32767);

  EXPECT_EQ(MixU8Samples(128, 128), 128);
  EXPECT_EQ(MixU8Samples(64, 64), 32);
  // The product is 288, and 2 * 384 - 288 - 256 is 224.
  EXPECT_EQ(MixU8Samples(192, 192), 224);
  EXPECT_EQ(MixU8Samples(0, 0), 0);
  EXPECT_EQ(MixU8Samples(255, 255), 255);

  EXPECT_EQ(MixFloatSamples(0.5f, 0.5f), 1);
  EXPECT_EQ(MixFloatSamples(-0.5f, -0.5f), -0.75f);
  // A sample at full scale switches to subtraction: 0.5 + 0.5 is 1.
  EXPECT_EQ(MixFloatSamples(1, -0.5f), 1);
}

template <class Sample>
std::vector<Sample> AtVolume(std::vector<Sample> samples, int percent, int bits) {
  // The count follows from `bits`, not from the element type, because 24-bit samples come as
  // bytes: 6 of them are 2 samples.
  ApplyVolumePercent(samples.data(), samples.size() * sizeof(Sample) / (bits / 8), percent, bits);
  return samples;
}

TEST(SampleVolume, TruncatesTowardSilenceInEveryWidth) {
  using Bytes = std::vector<uint8_t>;
  // 255 lies 127 above silence; half of that is cut to 63, which gives 191. In the same way 1
  // becomes 65.
  EXPECT_EQ(AtVolume<uint8_t>({255, 128, 1}, 50, 8), (Bytes{191, 128, 65}));
  EXPECT_EQ(AtVolume<int16_t>({8001, -8001}, 50, 16), (std::vector<int16_t>{4000, -4000}));
  EXPECT_EQ(AtVolume<uint8_t>({0, 1, 0, 0, 0xFF, 0xFF}, 50, 24),
            (Bytes{0x80, 0, 0, 0x80, 0xFF, 0xFF}));
  // Not exactly half: the attenuation is a whole number of hundredths, and -602 gives a gain of
  // about 0.500035.
  EXPECT_EQ(AtVolume<int32_t>({2'560'000}, 50, 32)[0], 1'280'088);

  float sample = -0.5f;
  ApplyAttenuation(&sample, 1, -2000, 32, true);
  EXPECT_FLOAT_EQ(sample, -0.05f);
}

TEST(SampleVolume, HoldsThePercentageWithinItsRange) {
  for (int percent : {100, 150, INT32_MAX}) EXPECT_EQ(AtVolume<int32_t>({77}, percent, 32)[0], 77);
  // -100 dB is a gain of 0.00001, so 10.5 is cut to 10. Zero percent is very quiet, but not
  // silent.
  for (int percent : {0, -5}) EXPECT_EQ(AtVolume<int32_t>({1'050'000}, percent, 32)[0], 10);
}

TEST(RemapChannels, DropsAndFillsChannels) {
  const struct {
    const char* what;
    int bits, from, to;
    std::string source, expected;
  } cases[] = {
      {"six to two", 8, 6, 2, "abcdefABCDEF", "abAB"},
      {"stereo to mono", 24, 2, 1, "lllrrrLLLRRR", "lllLLL"},
      {"mono on both sides", 32, 1, 2, "abcdABCD", "abcdabcdABCDABCD"},
      {"mono on two of three", 16, 1, 3, "abAB", "abab\0\0ABAB\0\0"s},
      {"silence of 8 bits", 8, 2, 3, "lrLR", "lr\x80LR\x80"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Bytes that the call fails to write stay question marks and spoil the comparison.
    std::string remapped(c.expected.size(), '?');
    EXPECT_TRUE(RemapChannels(2, remapped.data(), c.to, c.source.data(), c.from, c.bits));
    EXPECT_EQ(remapped, c.expected);
  }
}

TEST(ConvertPcmBuffer, FailsWithoutAConversion) {
  const int16_t source[4] = {0x100, -0x100};
  GrowingBuffer<uint8_t> buffer;
  ASSERT_EQ(ConvertPcmBuffer(source, 4, 16, false, &buffer, 8, false), 2);
  EXPECT_EQ(std::vector(buffer.get(), buffer.get() + 2), (std::vector<uint8_t>{129, 127}));
  // Equal formats are copied, even at a width that has no conversion.
  EXPECT_EQ(ConvertPcmBuffer(source, 8, 64, true, &buffer, 64, true), 8);

  EXPECT_EQ(ConvertPcmBuffer(source, 8, 64, true, &buffer, 16, false), -1);
  EXPECT_EQ(ConvertPcmBuffer(source, 8, 16, false, &buffer, 16, true), -1);
  EXPECT_EQ(ConvertPcmBuffer(source, 8, 4, false, &buffer, 16, false), -1);
  EXPECT_EQ(ConvertPcmBuffer(source, 0, 16, false, &buffer, 16, false), -1);
}

}  // namespace
}  // namespace playcore
