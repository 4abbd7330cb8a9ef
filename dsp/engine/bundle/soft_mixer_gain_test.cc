/*
 * Checks the gain at rest, half way through a glide and at its end, and the decibel laws at their
 * limits.
 */
#include "dsp/engine/bundle/soft_mixer_gain.h"

#include <gtest/gtest.h>

#include <vector>

#include "dsp/engine/bundle/gain_laws.h"

namespace dsp {
namespace {

constexpr int k44100 = 7;

TEST(SoftMixerGain, HoldsStillAtRest) {
  const struct {
    int32_t gain;
    std::vector<int16_t> result;
  } cases[] = {
      {0, {0, 0, 0}},
      {SoftMixerGain::kUnity, {1000, -1000, 32767}},
      {16383, {499, -500, 16382}},
      {65534, {1999, -2000, 32766}},  // twice as loud: 32767 saturates first
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.gain);
    std::vector<int16_t> samples = {1000, -1000, 32767};
    // The product is shifted down, which rounds towards minus infinity: 1000 at half gain gives
    // 499, but -1000 gives -500.
    SoftMixerGain(c.gain).Apply(samples.data(), 3);
    EXPECT_EQ(samples, c.result);
  }
}

TEST(SoftMixerGain, GlidesWithin100Milliseconds) {
  for (int channels : {1, 2}) {
    SCOPED_TRACE(channels);
    SoftMixerGain gain(SoftMixerGain::kUnity);
    gain.RampTo(16383, k44100, channels);
    // 2204 frames are 50 ms, half the glide, and a multiple of four even for one channel.
    std::vector<int16_t> samples(2204 * channels, 32767);
    gain.Apply(samples.data(), 2204 * channels);
    // Midway between 32767 and 16383.
    EXPECT_NEAR(gain.current(), 24575, 60);
    EXPECT_EQ(samples[0], samples[3]);
    EXPECT_GT(samples[3], samples[4]);
    EXPECT_FALSE(gain.RestsAt(16383));
    // The glide takes about 4388 frames, so the second call, ending at 4408, completes it.
    gain.Apply(samples.data(), 2204 * channels);
    EXPECT_TRUE(gain.RestsAt(16383));
  }
}

TEST(GainLaws, TurnDecibelsIntoGains) {
  EXPECT_EQ(VolumeGain(0), 32767);
  EXPECT_EQ(VolumeGain(-7), 14602);
  EXPECT_EQ(VolumeGain(-96), 0);
  const struct {
    int decibels;
    int32_t gain;
  } cases[] = {{-96, 0}, {-6, 16383}, {-3, 23231}, {0, 32767}, {6, 65535}, {96, INT32_MAX}};
  for (const auto& c : cases) EXPECT_EQ(FineGain(16 * c.decibels), c.gain) << c.decibels;
}

}  // namespace
}  // namespace dsp
