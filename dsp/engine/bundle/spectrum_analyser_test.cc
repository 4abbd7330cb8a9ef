/*
 * Plays tones through a bundle that has the analyser and checks the levels, peaks and decay read
 * back. Settings go in through Use and sound through Play, and Read then asks the analyser itself.
 * The bundle lives for one test, and playing silence lets its levels die away.
 */
#include "dsp/engine/bundle/spectrum_analyser.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "dsp/engine/bundle/owned_bundle.h"

namespace dsp {
namespace {

using Levels = std::array<uint8_t, 9>;

class SpectrumAnalyserTest : public testing::Test {
 protected:
  void SetUp() override { Use(1); }

  void Use(int decay, int rate_index = 7) {
    bundle_->SetConfig({.rate_index = rate_index,
                        .source_format = BundleConfig::kStereo,
                        .spectrum_mode = 1,
                        .spectrum_decay = decay});
  }

  void Play(double frequency, int amplitude, int frames) {
    std::vector<int16_t> samples(2 * frames);
    for (int i = 0; i < 2 * frames; ++i) {
      // i / 2 is a whole division, so both channels get the same sample.
      samples[i] =
          static_cast<int16_t>(amplitude * std::sin(6.2831853 * frequency * (i / 2) / 44100));
    }
    bundle_->Process(samples.data(), samples.data(), frames);
  }

  // Just before the last block.
  Levels Read(Levels* peaks = nullptr) {
    // The analyser wants a place for the peaks in any case, and lowers them even when the caller
    // ignores them.
    Levels levels, ignored;
    bundle_->spectrum()->Read(-1, levels.data(), (peaks ? peaks : &ignored)->data());
    return levels;
  }

  // Without this capability spectrum() would be null.
  OwnedBundle bundle_{{.spectrum_capable = 1}};
};

TEST_F(SpectrumAnalyserTest, ShowsTheBandThatSounds) {
  Play(4410, 20000, 44100);  // the second of nine: 2205 Hz apart
  Levels levels = Read();
  EXPECT_GT(levels[1], 60);
  EXPECT_LT(levels[8], levels[1] / 2);
  EXPECT_EQ(std::max_element(levels.begin(), levels.end()), levels.begin() + 1);

  Play(4410, 0, 44100);
  EXPECT_THAT(Read(), testing::Each(0));
}

TEST_F(SpectrumAnalyserTest, PeaksFallSlowly) {
  Play(4410, 20000, 44100);
  Levels peaks;
  uint8_t level = Read(&peaks)[1];
  EXPECT_EQ(peaks[1], level);
  Play(4410, 0, 44100);
  Read(&peaks);
  EXPECT_LT(peaks[1], level);
  // Peaks fall by the Read, not by time: a second has passed, but one Read takes off 4 at most.
  EXPECT_GE(peaks[1], level - 4);
}

TEST_F(SpectrumAnalyserTest, ReadsSilenceOutOfReach) {
  Play(4410, 20000, 44100);
  Levels levels, peaks;
  // The first lies after the newest entry, the second further back than the history reaches.
  for (int time : {1000, -600}) {
    bundle_->spectrum()->Read(time, levels.data(), peaks.data());
    EXPECT_THAT(levels, testing::Each(0)) << time;
  }
}

TEST_F(SpectrumAnalyserTest, DecayIsSevenTimesFasterByStep) {
  uint8_t left[3];
  for (int decay : {0, 1, 2}) {
    Use(decay);
    Play(4410, 20000, 88200);
    uint8_t before = Read()[1];
    // 100 ms of silence, after which the level is compared as a percentage.
    Play(4410, 0, 4410);
    left[decay] = 100 * Read()[1] / before;
  }
  EXPECT_NEAR(left[0], 60, 8);  // exp(-100 / 194)
  EXPECT_NEAR(left[1], 3, 3);   // exp(-100 / 28)
  EXPECT_EQ(left[2], 0);
}

}  // namespace
}  // namespace dsp
