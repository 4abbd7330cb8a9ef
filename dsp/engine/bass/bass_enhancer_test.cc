/*
 * Feeds sines, noise and silence through the enhancer in calls of 512 or 1024 frames, and compares
 * levels, peaks or single samples of the result with the input. Levels are measured late in the
 * signal, once the gains have settled.
 */
#include "dsp/engine/bass/bass_enhancer.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

constexpr int kSecond = 44100;

float Peak(const std::vector<float>& samples) {
  float peak = 0;
  for (float x : samples) peak = std::max(peak, std::abs(x));
  return peak;
}

TEST(BassEnhancer, TakesStereoOfAtLeast44100Hz) {
  BassEnhancer bass;
  EXPECT_FALSE(bass.Configure(44100, 1));
  EXPECT_FALSE(bass.Configure(32000, 2));
  EXPECT_TRUE(bass.Configure(96000, 2));
}

TEST(BassEnhancer, RaisesTheBassAndLowersTheRest) {
  BassEnhancer bass;
  bass.SetLevel(0.5f);
  bass.Enable(true);
  for (auto [frequency, gain] : {std::pair{66, 8.8}, {1000, -5.9}}) {
    SCOPED_TRACE(frequency);
    // Configuring again drops the frames left from the first tone; otherwise the first call for
    // the second could already return some.
    ASSERT_TRUE(bass.Configure(44100, 2));
    std::vector<int> sizes;
    auto tone = StereoSine(frequency, std::pow(10, -30 / 20.0), 8 * kSecond);
    auto result = Feed(bass, tone, 512, &sizes);
    EXPECT_NEAR(Decibels(Rms(result, 0, 7 * kSecond, 7 * kSecond + 22050) /
                         Rms(tone, 0, 7 * kSecond, 7 * kSecond + 22050)),
                gain, 0.2);
    // The first 512 frames don't fill a block. The second call completes one, returns half of it
    // and leaves 512 for the third, and so on, so no later call comes back empty.
    EXPECT_EQ(sizes[0], 0);
    EXPECT_THAT(std::vector(sizes.begin() + 1, sizes.end()), testing::Each(512));
  }
}

TEST(BassEnhancer, NeverExceedsFullScale) {
  for (int rate : {44100, 48000, 96000}) {
    for (float level : {0.0f, 0.5f}) {
      SCOPED_TRACE(testing::Message() << rate << " Hz, level " << level);
      BassEnhancer bass;
      bass.SetLevel(level);
      bass.SetToneCurve(true);
      bass.Enable(true);
      ASSERT_TRUE(bass.Configure(rate, 2));
      auto result = Feed(bass, StereoSine(66, 0.9, 8 * rate, rate), 1024);
      EXPECT_LE(Peak(result), 0.9999f);
      // Without a lower bound, silence would pass too.
      EXPECT_GT(Peak(result), 0.5f);
    }
  }
}

TEST(BassEnhancer, RingsOutAndKeepsItsBoost) {
  BassEnhancer bass;
  bass.Enable(true);
  bass.Configure(44100, 2);
  auto tone = StereoSine(66, 0.1, 5 * kSecond);
  const float boosted = Peak(Feed(bass, tone, 1024));
  bass.RingOut();
  bass.Configure(44100, 2);
  // Silence in must give silence out: nothing of the old tone may remain in the bundle or the
  // queue.
  EXPECT_LT(Peak(Feed(bass, std::vector<float>(2 * 10240), 1024)), 1e-4);
  tone.resize(2 * 10240);
  // The tone now lasts only 10,240 frames, 0.23 seconds, yet must peak as high as it did after
  // five seconds. A boost that had to grow again would fall short.
  EXPECT_NEAR(Peak(Feed(bass, tone, 1024)), boosted, 0.05 * boosted);
}

// Decoders hand out more than full scale, which has no place in 16 bits.
TEST(BassEnhancer, ClipsWhatIsTooLoud) {
  BassEnhancer bass;
  bass.Enable(true);
  auto result = Feed(bass, StereoSine(1000, 1.5, 2 * kSecond), 1024);
  for (int i = kSecond + 1; i < kSecond + 2000; ++i) {
    // At 1,000 Hz a sine of full scale moves by at most 2 pi * 1,000 / 44,100 = 0.14 a frame. A
    // sample that wrapped around in 16 bits would jump by nearly 2.
    ASSERT_LT(std::abs(result[2 * i] - result[2 * i - 2]), 0.5f) << i;
  }
}

TEST(BassEnhancer, SwitchedOffOnlyDelaysAndLimits) {
  BassEnhancer bass;
  auto noise = StereoNoise(0.5, kSecond);
  auto result = Feed(bass, noise, 1024);
  for (int i = 20000; i < 21000; ++i) {
    // Calls of 1024 frames fill a block each time, so the queue adds no delay and only the
    // limiter's is left.
    ASSERT_NEAR(result[2 * i], 0.998f * noise[2 * (i - PeakLimiter::kDelay)], 0.001f);
  }
}

TEST(BassEnhancer, ToneCurveShapesTheSpectrum) {
  // The cookbook's five peaks together.
  const struct {
    // The peaks overlap, so the gain at a centre isn't that of its own section: at 40 Hz the dip
    // around 200 Hz takes some of the 6 dB.
    double frequency, gain;
  } cases[] = {{40, 4.77}, {200, -2.50}, {1000, -0.48}, {2600, 5.17}, {5600, 1.87}, {12000, 4.03}};
  for (const auto& c : cases) {
    BassEnhancer bass;
    bass.SetToneCurve(true);
    auto tone = StereoSine(c.frequency, 0.1, 2 * kSecond);
    auto result = Feed(bass, tone, 1024);
    EXPECT_NEAR(Decibels(Rms(result, 1, kSecond, 2 * kSecond - 2000) /
                         Rms(tone, 1, kSecond, 2 * kSecond - 2000)),
                c.gain, 0.1)
        << c.frequency;
  }
}

TEST(BassEnhancer, FollowsLoudnessInItsSecondMode) {
  BassEnhancer bass;
  bass.SetMode(BassEnhancer::kFollowLoudness);
  bass.Enable(true);
  double gains[2];
  for (int i : {0, 1}) {
    // Restarts the loudness gain, so that the loud tone doesn't inherit what the quiet one, 20 dB
    // lower, has set.
    bass.Configure(44100, 2);
    auto tone = StereoSine(2200, i ? 0.5 : 0.05, 6 * kSecond);
    auto result = Feed(bass, tone, 1024);
    gains[i] = Decibels(Rms(result, 0, 5 * kSecond, 5 * kSecond + 10000) /
                        Rms(tone, 0, 5 * kSecond, 5 * kSecond + 10000));
  }
  EXPECT_LT(gains[1], gains[0] - 3);
}

}  // namespace
}  // namespace dsp
