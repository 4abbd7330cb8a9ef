/*
 * Checks the converted bytes against little-endian samples written out by hand, and that a
 * conversion without a known width gives null.
 */
#include "playcore/audio/output/sample_convert.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace playcore {
namespace {

TEST(SampleConvert, BringsSamplesIntoTheDevicesFormat) {
  // To 8 bits, 0x1234 keeps its high byte and moves up by 0x80: 0x92. To 24 bits it gains a zero
  // byte below. The float -2.0 is out of range and is clipped to the lowest integer, while -0x8000
  // becomes -1.0.
  const int16_t pcm[] = {0x1234, -0x8000};
  const float floats[] = {0.5f, -2.0f};
  const struct {
    SampleConvert::Format format;
    const void* source;
    int source_bits;
    bool source_float;
    std::vector<uint8_t> expected;
  } cases[] = {
      {SampleConvert::kPcm8, pcm, 16, false, {0x92, 0x00}},
      {SampleConvert::kPcm16, pcm, 16, false, {0x34, 0x12, 0x00, 0x80}},
      {SampleConvert::kPcm24, pcm, 16, false, {0x00, 0x34, 0x12, 0x00, 0x00, 0x80}},
      {SampleConvert::kPcm32, floats, 32, true, {0, 0, 0, 0x40, 0, 0, 0, 0x80}},
      {SampleConvert::kFloat, pcm + 1, 16, false, {0, 0, 0x80, 0xBF}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.format);
    SampleConvert convert(c.format);
    // The size of the expected bytes gives the number of samples, from which the source's length
    // follows: two of 16 bits are 4 bytes.
    const int count = static_cast<int>(c.expected.size()) / convert.BytesPerSample();
    int samples = 0;
    const int bytes = count * c.source_bits / 8;
    const void* converted =
        convert.Convert(c.source, bytes, c.source_bits, c.source_float, &samples);
    ASSERT_TRUE(converted);
    EXPECT_EQ(samples, count);
    EXPECT_EQ(std::memcmp(converted, c.expected.data(), c.expected.size()), 0);
  }
  int samples;
  EXPECT_FALSE(SampleConvert(SampleConvert::kNone).Convert(pcm, 4, 16, false, &samples));
  EXPECT_FALSE(SampleConvert(SampleConvert::kPcm16).Convert(pcm, 4, 12, false, &samples));
}

}  // namespace
}  // namespace playcore
