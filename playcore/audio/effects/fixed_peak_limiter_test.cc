/*
 * Sends a steady tone with one peak of four times full scale through the limiter and follows the
 * gain down, back up and through a reset.
 */
#include "playcore/audio/effects/fixed_peak_limiter.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

namespace playcore {
namespace {

using fixed_point::kOne;

TEST(FixedPeakLimiter, GainFallsBeforeAPeakArrives) {
  constexpr int kPeak = 3000;
  constexpr int kTone = kOne / 2;
  FixedPeakLimiter limiter;
  std::vector<int> out;
  for (int i = 0; i < 6000; ++i) out.push_back(limiter.Process(i == kPeak ? 4 * kOne : kTone));

  for (int i = 0; i < FixedPeakLimiter::kDelay; ++i) ASSERT_EQ(out[i], 0);
  const int steady = out[kPeak - 1];
  // The smoothed target settles at 0.0999 / 0.1001, about 0.998, so the tone comes out slightly
  // quieter.
  EXPECT_NEAR(steady, kTone, kTone / 200);
  EXPECT_LT(out[kPeak + 1], steady);
  // The last sample before the peak: a gain near a quarter leaves about kTone / 4.
  EXPECT_LT(out[kPeak + FixedPeakLimiter::kDelay - 1], kTone / 3);
  for (int x : out) ASSERT_LT(std::abs(x), kOne);
  // It comes back slowly.
  EXPECT_LT(out[kPeak + 300], kTone / 3);
  EXPECT_GT(out[5999], out[kPeak + 300]);

  limiter.Reset();
  for (int i = 0; i < FixedPeakLimiter::kDelay; ++i) ASSERT_EQ(limiter.Process(kTone), 0);
  EXPECT_NEAR(limiter.Process(kTone), kTone, kTone / 200);
}

}  // namespace
}  // namespace playcore
