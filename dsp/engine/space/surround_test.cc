#include "dsp/engine/space/surround.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

TEST(Surround, DelaysTheRightChannel) {
  const struct {
    float level;
    int delay;
  } cases[] = {{1.0f, 1152}, {0.5f, 576}, {0.0f, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.level);
    Surround surround;
    surround.SetLevel(c.level);
    std::vector<int> sizes;
    const std::vector<float> output = Feed(surround, StereoNoise(0.5, 8192), 512, &sizes);
    EXPECT_EQ(sizes[0], 0);
    EXPECT_TRUE(std::all_of(sizes.begin() + 1, sizes.end(), [](int n) { return n == 512; }));
    for (int i = 0; i < 6000; ++i) {
      ASSERT_NEAR(output[2 * i], output[2 * (i + c.delay) + 1], 1e-4) << i;
    }
  }
}

TEST(Surround, WorksOnSixteenBitSamples) {
  Surround surround;
  const std::vector<int16_t> output = Feed(surround, std::vector<int16_t>(8192, 10000), 1024);
  EXPECT_NEAR(output.back(), 10000, 30);
}

TEST(Surround, LeavesMonoAlone) {
  Surround surround;
  surround.SetChannels(1);
  const std::vector<float> noise = StereoNoise(0.5, 2048);
  EXPECT_EQ(Feed(surround, noise, 1024), noise);
}

}  // namespace
}  // namespace dsp
