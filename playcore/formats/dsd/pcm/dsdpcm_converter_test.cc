/*
 * Checks the converter from outside: the delay, sign and level for the 16 pairs of rates, the
 * error codes, a tone converted piece by piece, and the gain. Steady input shows the level at the
 * last sample, by when the filters have settled; the tone shows that channels stay apart and that
 * the delay is right.
 */
#include "playcore/formats/dsd/pcm/dsdpcm_converter.h"

#include <gtest/gtest.h>

#include <cmath>

#include "playcore/formats/dsd/testing/dsd_sound.h"

namespace playcore {
namespace {

TEST(DsdPcmConverter, KnowsAllPairsOfRates) {
  const struct {
    int dsd_factor;
    int pcm_factor;
    float delay;
    // In output samples, as delay() gives it, already less 1.
    int sign;
  } cases[] = {
      {1, 1, 40.9921875f, 1},    {1, 2, 40.984375f, 1},    {1, 4, 38.96875f, -1},
      {1, 8, 3.9375f, 1},        {2, 1, 41.99609375f, -1}, {2, 2, 40.9921875f, 1},
      {2, 4, 38.984375f, -1},    {2, 8, 3.96875f, 1},      {4, 1, 42.498046875f, 1},
      {4, 2, 41.99609375f, 1},   {4, 4, 40.9921875f, 1},   {4, 8, 38.984375f, 1},
      {8, 1, 42.7490234375f, 1}, {8, 2, 42.498046875f, 1}, {8, 4, 41.99609375f, 1},
      {8, 8, 40.9921875f, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "DSD x" << c.dsd_factor << " to PCM x" << c.pcm_factor);
    dsdpcm_converter_i converter;
    ASSERT_EQ(converter.init(1, 2822400 * c.dsd_factor, 44100 * c.pcm_factor), 0);
    EXPECT_EQ(converter.delay(), c.delay);
    EXPECT_FALSE(converter.started());

    // 4704 bytes hold 37632 bits, or 588 samples at a ratio of 64; both sizes grow with their
    // rates.
    std::vector<uint8_t> frame(4704 * c.dsd_factor, 0xFF);
    std::vector<float> pcm(588 * c.pcm_factor);
    EXPECT_EQ(converter.convert(frame.data(), pcm.data(), frame.size()), pcm.size());
    EXPECT_TRUE(converter.started());
    EXPECT_NEAR(pcm.back(), 0.995 * c.sign, 0.001);

    // 0xAA has as many ones as zeros, so the output settles at 0.
    std::fill(frame.begin(), frame.end(), 0xAA);
    converter.convert(frame.data(), pcm.data(), frame.size());
    EXPECT_NEAR(pcm.back(), 0, 1e-6);
  }
}

TEST(DsdPcmConverter, RefusesOtherFormats) {
  dsdpcm_converter_i converter;
  EXPECT_EQ(converter.init(2, 2822401, 44100), -1);
  EXPECT_EQ(converter.init(2, 2822400, 48000), -2);
  EXPECT_EQ(converter.init(0, 2822400, 44100), -3);
  EXPECT_EQ(converter.init(65535, 2822400, 44100), -3);
}

TEST(DsdPcmConverter, KeepsChannelsLevelsAndTimes) {
  const int kChannels = 3;
  // A fifth of a second: 564480 bits a channel, or 8820 samples.
  DsdSound sound = Modulate(Tone(1000, 0.5), 2822400 / 5, kChannels);
  dsdpcm_converter_i converter;
  ASSERT_EQ(converter.init(kChannels, sound.rate, 44100), 0);

  // In pieces of any size the result is the same.
  std::vector<float> pcm(8820 * kChannels);
  int done = 0;
  // 24 bytes are 64 bits for each of 3 channels, exactly one frame. Doubling keeps the pieces
  // whole, so convert drops nothing.
  for (size_t at = 0, piece = 24; at < sound.bytes.size(); at += piece, piece *= 2) {
    piece = std::min(piece, sound.bytes.size() - at);
    done += converter.convert(&sound.bytes[at], &pcm[done], piece);
  }
  ASSERT_EQ(done, pcm.size());

  const Wave expected = Tone(1000, 0.5 * 0.99527);
  double largest_error = 0;
  // The first 100 frames are left out, as the filters still hold the silence before the tone.
  for (int i = 100; i < 8820; ++i) {
    for (int c = 0; c < kChannels; ++c) {
      // The newest bit in output i is number 64 * (i + 1) - 1, at i + 1 - 1/64 output samples.
      // Taking off the whole lateness, delay() + 1, leaves this time.
      const double time = (i - converter.delay() - 1.0 / 64) / 44100;
      largest_error = std::max(largest_error, std::abs(pcm[i * kChannels + c] - expected(c, time)));
    }
  }
  EXPECT_LT(largest_error, 0.005);
}

TEST(DsdPcmConverter, AppliesAGain) {
  dsdpcm_converter_i converter;
  converter.init(1, 2822400, 44100);
  EXPECT_EQ(converter.set_gain(0), 33395652);
  // -6 decibels are a factor of 10^-0.3, about 0.5012.
  EXPECT_NEAR(converter.set_gain(-6), 33395652 * 0.5012, 5000);
  std::vector<uint8_t> frame(4704, 0xFF);
  std::vector<int32_t> pcm(588);
  converter.convert(frame.data(), pcm.data(), frame.size());
  EXPECT_NEAR(pcm.back(), 0.995 * 0.5012 * 0x1p31, 0x1p21);
}

}  // namespace
}  // namespace playcore
