/*
 * Checks the converters on single values, on round trips, within one buffer and on depths that
 * they refuse. Bytes are compared least significant first.
 */
#include "dsp/plugins/sample_converters.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdint>
#include <cstring>
#include <vector>

namespace dsp {
namespace {

using Bytes = std::vector<uint8_t>;

// Full scale is 2 to the power of bits - 1: 0.5 in 8 bits is 64 above the middle of 128, which
// gives 192. 1.0 in 16 bits would be 32768, one too many, and clips to 32767, while -1.0 fits
// exactly.
TEST(SampleConverters, KeepTheTopBitsAndClip) {
  const struct {
    float sample;
    int bits;
    Bytes bytes;
  } cases[] = {
      {0.0f, 8, {128}},
      {0.5f, 8, {192}},
      {2.0f, 8, {255}},
      {1.0f, 16, {0xFF, 0x7F}},
      {-1.0f, 16, {0x00, 0x80}},
      {1.0f, 24, {0xFF, 0xFF, 0x7F}},
      {-3.0f, 24, {0x00, 0x00, 0x80}},
      {-0.000001f, 24, {0xF8, 0xFF, 0xFF}},  // -8: toward zero
      {0.5f, 32, {0, 0, 0, 0x40}},
      {NAN, 32, {0, 0, 0, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.sample << " in " << c.bits << " bits");
    Bytes bytes(c.bits / 8);
    ASSERT_TRUE(ConvertFromFloat(&c.sample, bytes.data(), c.bits, 1));
    EXPECT_EQ(bytes, c.bytes);
  }
}

TEST(SampleConverters, EverySampleSurvivesTheWayThroughFloats) {
  for (int bits : {8, 16, 24}) {
    SCOPED_TRACE(bits);
    const int count = 1 << std::min(bits, 20);
    Bytes samples(count * bits / 8), back(samples.size());
    for (int i = 0; i < count; ++i) {
      // All values of 8 and 16 bits are tried. For 24 bits, 2^20 values spread over the range, up
      // to 1048575 * 16 + 15 = 16777215, and the low four bits vary too.
      const int value = bits == 24 ? i * 16 + i % 16 : i;
      std::memcpy(&samples[i * bits / 8], &value, bits / 8);
    }
    std::vector<float> floats(count);
    ASSERT_TRUE(ConvertToFloat(samples.data(), bits, floats.data(), count));
    ASSERT_TRUE(ConvertFromFloat(floats.data(), back.data(), bits, count));
    EXPECT_EQ(back, samples);
  }
}

TEST(SampleConverters, WorkWithinOneBuffer) {
  for (int bits : {8, 16, 24, 32}) {
    SCOPED_TRACE(bits);
    Bytes samples(1000 * bits / 8);
    // 32 bits don't fit a float: the lowest byte stays 0.
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = bits == 32 && i % 4 == 0 ? 0 : i * 37;
    std::vector<float> floats(1000), buffer(1000);
    ConvertToFloat(samples.data(), bits, floats.data(), 1000);
    std::memcpy(buffer.data(), samples.data(), samples.size());
    // Integers of fewer than 32 bits grow to 4 bytes each, so writing from the front would
    // overwrite samples not yet read.
    ConvertToFloat(buffer.data(), bits, buffer.data(), 1000);
    EXPECT_EQ(buffer, floats);
    ConvertFromFloat(buffer.data(), buffer.data(), bits, 1000);
    EXPECT_EQ(std::memcmp(buffer.data(), samples.data(), samples.size()), 0);
  }
}

TEST(SampleConverters, RefuseOtherDepths) {
  float sample = 0.25f;
  int32_t out = 7;
  EXPECT_FALSE(ConvertFromFloat(&sample, &out, 12, 1));
  EXPECT_FALSE(ConvertToFloat(&out, 64, &sample, 1));
  EXPECT_EQ(out, 7);
  EXPECT_EQ(sample, 0.25f);
}

}  // namespace
}  // namespace dsp
