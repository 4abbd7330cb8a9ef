/*
 * Compares the band coefficients with known figures, then measures the equaliser on sines, single
 * samples and noise: the gain of a band, the bounds of the preamplification, the channel limit and
 * the clearing at a change of rate.
 */
#include "dsp/engine/filters/graphic_equalizer10.h"

#include <gtest/gtest.h>

#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

TEST(EqualizerBands, FollowTheirRule) {
  const struct {
    int rate, band;
    double beta, alpha, gamma;
  } cases[] = {
      {44100, 0, 0.996882, 0.00155912, 1.99686}, {44100, 5, 0.904163, 0.0479185, 1.88487},
      {44100, 9, 0.241981, 0.379009, -0.808451}, {11025, 9, 0.334532, 0.332734, -1.33450},
      {96000, 5, 0.904163, 0.0479185, 1.88487},
  };
  // The row for 96000 Hz repeats the one for 44100 Hz, since that rate has no set of its own.
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "band " << c.band << " at " << c.rate);
    const EqualizerBand& band = EqualizerBandsFor(c.rate)[c.band];
    EXPECT_NEAR(band.beta, c.beta, 1e-6);
    EXPECT_NEAR(band.alpha, c.alpha, 1e-6);
    EXPECT_NEAR(band.gamma, c.gamma, 1e-5);
  }
}

// What the equaliser does to a sine once it has settled, in dB.
double Response(GraphicEqualizer10& equalizer, double frequency) {
  equalizer.ClearHistory();
  std::vector<float> samples = StereoSine(frequency, 0.1, 44100);
  // Both levels are taken over the same later half of the signal, so that the filters' onset
  // doesn't count.
  const double before = Rms(samples, 0, 22050, 44100);
  equalizer.Process(samples.data(), 44100, 44100, 2);
  return Decibels(Rms(samples, 0, 22050, 44100) / before);
}

TEST(GraphicEqualizer10, RaisesAndLowersItsBand) {
  const struct {
    float gain;
    double frequency, change, tolerance;
  } cases[] = {
      {12, 1000, 10.4, 0.1}, {12, 500, 3.0, 0.1}, {12, 2000, 3.0, 0.1},
      {12, 100, 0, 0.15},    {12, 8000, 0, 0.15}, {-12, 1000, -6.5, 0.1},
  };
  // At its centre a band of factor f gives (1 + 2f)^2. For 12 dB, f is 0.408 and the result 3.30,
  // or 10.4 dB; for -12 dB, f is -0.156 and the result 0.474, or -6.5 dB. So the change is smaller
  // than the setting.
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.gain << " dB, heard at " << c.frequency);
    GraphicEqualizer10 equalizer;
    equalizer.SetBandGain(5, c.gain);
    EXPECT_NEAR(Response(equalizer, c.frequency), c.change, c.tolerance);
  }
}

TEST(GraphicEqualizer10, PreamplifiesWithinTwentyDecibels) {
  const struct {
    float gain;
    double factor;
  } cases[] = {{0, 1}, {6, 1.99526}, {30, 10}, {-30, 0.1}};
  // 6 dB is 10^(6 / 20) = 1.99526, while 30 and -30 are held at 20 and -20, which gives 10 and
  // 0.1.
  for (const auto& c : cases) {
    GraphicEqualizer10 equalizer;
    equalizer.SetPreamp(c.gain);
    equalizer.SetBandGain(10, 12);  // no such band
    float sample = 0.1f;
    equalizer.Process(&sample, 1, 44100, 1);
    EXPECT_NEAR(sample, 0.1 * c.factor, 1e-6);
  }
}

TEST(GraphicEqualizer10, LeavesChannelsFromTheNinthOnAlone) {
  GraphicEqualizer10 equalizer;
  equalizer.SetBandGain(9, 12);
  std::vector<float> frame(12, 0.25f);
  equalizer.Process(frame.data(), 1, 44100, 12);
  // Index 7 is the eighth channel, the last one filtered. The top band answers to the very first
  // sample, so one frame is enough.
  EXPECT_NE(frame[7], 0.25f);
  // Exact equality holds because the preamplification is still 1 and is skipped.
  EXPECT_EQ(std::vector<float>(frame.begin() + 8, frame.end()), std::vector<float>(4, 0.25f));
}

TEST(GraphicEqualizer10, ForgetsTheSignalWhenTheRateChanges) {
  GraphicEqualizer10 used, fresh;
  used.SetBandGain(5, 12);
  fresh.SetBandGain(5, 12);
  std::vector<float> noise = StereoNoise(0.5, 512);
  used.Process(noise.data(), 512, 44100, 2);
  std::vector<float> a = StereoNoise(0.1, 64), b = a;
  // Both equalisers start out at 44100 Hz and so clear themselves here, but only one has a past to
  // lose. Equal output to the last bit shows that nothing of the noise is left.
  used.Process(a.data(), 64, 48000, 2);
  fresh.Process(b.data(), 64, 48000, 2);
  EXPECT_EQ(a, b);
}

}  // namespace
}  // namespace dsp
