/*
 * Plays sines through a whole bundle in which the equaliser is the effect switched on, and
 * measures the level or the samples that come out. Use sets the bands, which take effect at the
 * next Play. Filters and fades carry on from one Play to the next, and the tests rely on that.
 */
#include "dsp/engine/bundle/equaliser_stage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "dsp/engine/bundle/owned_bundle.h"
#include "dsp/engine/pcm16.h"
#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

class EqualiserStageTest : public testing::Test {
 protected:
  void Use(std::vector<EqBand> bands, bool on = true, int rate_index = 7) {
    BundleConfig config{.operating_mode = 1,
                        .rate_index = rate_index,
                        .source_format = BundleConfig::kStereo,
                        .equaliser_mode = on,
                        .band_count = static_cast<int32_t>(bands.size()),
                        .bands = bands.data()};
    ASSERT_EQ(bundle_->SetConfig(config), BundleResult::kOk);
    // Keeps the volume from giving way to a boost, which would hide part of the gain.
    bundle_->SetHeadroom({.mode = 0});
  }

  std::vector<int16_t> Play(double frequency, double amplitude, int frames) {
    auto sine = StereoSine(frequency, amplitude, frames);
    std::vector<int16_t> samples(sine.size());
    std::transform(sine.begin(), sine.end(), samples.begin(), ToPcm16);
    bundle_->Process(samples.data(), samples.data(), frames);
    return samples;
  }

  // What a tone gains; its frequency is for 44100 Hz.
  double Gain(double frequency) {
    // The first half second lets fades and filters settle. An amplitude of 0.1 stays clear of
    // clipping even at 15 dB, a factor of 5.6.
    auto result = Play(frequency, 0.1, 44100);
    return Decibels(Rms(result, 0, 22050, 44100) / (0.1 * 32767 / std::sqrt(2)));
  }

  OwnedBundle bundle_{{.max_equaliser_bands = 32}};
};

TEST_F(EqualiserStageTest, RaisesAndCutsItsBands) {
  // At 44100 Hz, DesignBandPass takes its precise branch up to 401 Hz, and up to 519 Hz if q
  // exceeds 300. The 400 and 450 Hz bands test one condition each; the 1000 Hz bands take the
  // other branch.
  const struct {
    EqBand band;
    double frequency, gain, tolerance;
  } cases[] = {
      {{12, 1000, 100}, 1000, 12, 0.02},  {{12, 1000, 100}, 100, 0, 0.6},
      {{12, 1000, 100}, 10000, 0, 0.6},   {{-12, 1000, 100}, 1000, -12, 0.1},
      {{9, 400, 100}, 400, 9, 0.05},      {{9, 450, 350}, 450, 9, 0.05},
      {{15, 40, 100}, 40, 15, 0.1},       {{0, 1000, 100}, 1000, 0, 0.01},
      {{15, 21985, 100}, 100, 0, 0.05},    // close to half the rate
      {{15, 23000, 100}, 15000, 0, 0.01},  // out of reach at this rate
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.band.gain << " dB at " << c.band.frequency << " Hz");
    Use({c.band});
    EXPECT_NEAR(Gain(c.frequency), c.gain, c.tolerance);
  }
}

TEST_F(EqualiserStageTest, SaturatesHoweverManyBandsAddUp) {
  for (size_t count : {1, 4}) {
    SCOPED_TRACE(count);
    Use(std::vector<EqBand>(count, {15, 1000, 100}));
    // These are 1000 whole periods, so the next Play continues the sine without a break.
    Play(1000, 1, 44100);
    auto result = Play(1000, 1, 4410);
    for (int i = 0; i < 4410; ++i) {
      double input = std::sin(2 * std::numbers::pi * 1000 * (i - 16) / 44100);
      // From half amplitude on, 15 dB gives at least 2.8 times full scale, so the output must sit
      // at the limit.
      if (std::abs(input) < 0.5) continue;
      ASSERT_NEAR(result[2 * i], input > 0 ? 32767 : -32768, 10) << i;
    }
  }
}

TEST_F(EqualiserStageTest, FadesInAndOutAndTurnsRound) {
  const std::vector<EqBand> bands = {{12, 1000, 100}};
  Use(bands, false);
  EXPECT_NEAR(Gain(1000), 0, 0.01);
  Use(bands);
  auto rising = Play(1000, 0.1, 4410);
  // The numbers fit a linear fade over 4410 frames: near frame 88 the gain is 1 + 2.98 * 0.02 =
  // 1.06, near frame 2205 it is halfway to 3.98, at 2.49.
  EXPECT_NEAR(Rms(rising, 0, 2117, 2294) / Rms(rising, 0, 0, 177), 2.49 / 1.06, 0.15);
  EXPECT_NEAR(Gain(1000), 12, 0.02);

  Use({}, false);  // the old bands go on while they fade
  auto falling = Play(1000, 0.1, 2205);
  // If the bands stopped at once, this ratio would be 1.
  EXPECT_GT(Rms(falling, 0, 0, 441) / Rms(falling, 0, 1764, 2205), 1.3);
  Use(bands);
  EXPECT_NEAR(Gain(1000), 12, 0.02);
}

}  // namespace
}  // namespace dsp
