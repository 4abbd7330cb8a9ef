#include "dsp/engine/space/virtualizer.h"

#include <gtest/gtest.h>

#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

TEST(Virtualizer, TakesStereoAtTheRatesOfTwoFamilies) {
  Virtualizer virtualizer;
  const std::vector<float> noise = StereoNoise(0.3, 1000);
  const struct {
    int rate, channels, type;
    bool accepted;
  } cases[] = {
      {44100, 2, 2, true},  {22050, 2, 2, false}, {48000, 2, 1, true},
      {44100, 1, 2, false}, {88200, 2, 2, true},  {44100, 2, 3, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.rate << " " << c.channels << " " << c.type);
    EXPECT_EQ(virtualizer.Setup(c.rate, c.channels, c.type), c.accepted);
    EXPECT_EQ(Feed(virtualizer, noise, 1000), c.accepted ? std::vector<float>() : noise);
  }
}

// What the virtualiser does to the level of tones up to 15 kHz.
double ChangeInLoudness(int rate, int type) {
  constexpr int kFrames = 65536;
  Virtualizer virtualizer;
  EXPECT_TRUE(virtualizer.Setup(rate, 2, type));
  std::vector<float> music(2 * kFrames);
  for (int tone = 1; tone <= 40; ++tone) {
    const auto sine = StereoSine(375.0 * tone, 0.05, kFrames, rate);
    for (size_t i = 0; i < music.size(); ++i) music[i] += sine[i];
  }
  const std::vector<float> output = Feed(virtualizer, music, 1024);
  return Decibels(Rms(output, 0, 20000, 60000) / Rms(music, 0, 20000, 60000));
}

TEST(Virtualizer, KeepsTheLoudness) {
  for (int type : {1, 2}) {
    for (int family : {44100, 48000}) {
      SCOPED_TRACE(testing::Message() << "type " << type << ", " << family);
      const double change = ChangeInLoudness(family, type);
      EXPECT_NEAR(change, 0, 3);
      // The output gains of the higher rates are a little generous.
      EXPECT_NEAR(ChangeInLoudness(2 * family, type) - change, 1.4, 0.3);
      EXPECT_NEAR(ChangeInLoudness(4 * family, type) - change, 2.3, 0.3);
    }
  }
}

TEST(Virtualizer, AnswersFromTheFirstWholeBlockOn) {
  Virtualizer virtualizer;
  ASSERT_TRUE(virtualizer.Setup(44100, 2, 2));
  std::vector<int> sizes;
  Feed(virtualizer, StereoNoise(0.1, 6144), 1024, &sizes);
  EXPECT_EQ(sizes, (std::vector<int>{0, 0, 0, 1024, 1024, 1024}));
}

TEST(Virtualizer, AClickReachesTheOtherEarLaterWeakerAndDuller) {
  Virtualizer virtualizer;
  ASSERT_TRUE(virtualizer.Setup(44100, 2, 2));
  std::vector<float> click(2 * 4096);
  click[0] = 0.5f;
  const std::vector<float> output = Feed(virtualizer, click, 4096);
  int first[2], peak[2];
  double steepness[2];
  for (int c = 0; c < 2; ++c) {
    first[c] = 0;
    while (std::abs(output[2 * first[c] + c]) < 0.001) ++first[c];
    peak[c] = 0;
    double changes = 0, energy = 0;
    for (int i = 1; i < 4096; ++i) {
      const double x = output[2 * i + c];
      if (std::abs(x) > std::abs(output[2 * peak[c] + c])) peak[c] = i;
      changes += std::pow(x - output[2 * i - 2 + c], 2);
      energy += x * x;
    }
    steepness[c] = changes / energy;
  }
  EXPECT_NEAR(first[1] - first[0], 11, 2);  // a quarter of a millisecond
  EXPECT_LT(std::abs(output[2 * peak[1] + 1]), std::abs(output[2 * peak[0]]) / 2);
  EXPECT_LT(steepness[1], steepness[0] / 2);
}

}  // namespace
}  // namespace dsp
