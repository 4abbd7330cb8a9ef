/*
 * Checks the limiter's delay, its resting gain, its early fall before a peak, and its bound under
 * bursts of noise.
 */
#include "dsp/engine/dynamics/peak_limiter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace dsp {
namespace {

TEST(PeakLimiter, DelaysAndRestsJustBelowUnity) {
  const struct {
    PeakLimiter::Constants constants;
    double resting_gain;
  } cases[] = {{PeakLimiter::kCoarse, 0.9980}, {PeakLimiter::kFine, 0.9998}};
  for (const auto& c : cases) {
    PeakLimiter limiter(c.constants);
    for (int i = 0; i < 255; ++i) ASSERT_EQ(limiter.Process(0.5f), 0);
    // By now the smoothed target has settled at target_take / (1 - target_keep), for kCoarse
    // 0.0999 / 0.1001 = 0.9980.
    for (int i = 0; i < 45; ++i) limiter.Process(0.5f);
    EXPECT_NEAR(limiter.Process(0.5f), 0.5 * c.resting_gain, 0.00005);
  }
}

TEST(PeakLimiter, LowersTheGainBeforeThePeakIsDue) {
  PeakLimiter limiter;
  limiter.Process(2.0f);
  for (int i = 1; i < 255; ++i) ASSERT_EQ(limiter.Process(0), 0) << i;
  // The target was 0.9999 / 2 = 0.49995 since the peak came in; settled, the gain is about 0.499,
  // and twice that is 0.998.
  EXPECT_NEAR(limiter.Process(0), 0.998, 0.001);
}

TEST(PeakLimiter, NeverExceedsTheThreshold) {
  for (float threshold : {0.9999f, 1.0f}) {
    PeakLimiter limiter(PeakLimiter::kFine, threshold);
    std::mt19937 random(1);
    std::uniform_real_distribution<float> level(-4, 4);
    float largest = 0;
    // Divided by 8, the level stays within 0.5, and 1100 quiet samples outlast the 256 magnitudes
    // that are tracked.
    for (int i = 0; i < 200000; ++i) {
      // Bursts between quiet spans, so that it enters and leaves its peak mode.
      float x = i % 1500 < 400 ? level(random) : level(random) / 8;
      largest = std::max(largest, std::abs(limiter.Process(x)));
    }
    EXPECT_LE(largest, threshold);
    EXPECT_GT(largest, threshold * 0.95);
  }
}

}  // namespace
}  // namespace dsp
