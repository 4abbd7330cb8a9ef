/*
 * Checks which tap counts are taken, and the symmetry and middle tap of the filter under each
 * window.
 */
#include "dsp/engine/filters/fir_design.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace dsp {
namespace {

TEST(DesignLowPassFir, TakesOddCountsFromThree) {
  EXPECT_TRUE(DesignLowPassFir(Window::kHamming, 30, 44100, 8000).empty());
  EXPECT_TRUE(DesignLowPassFir(Window::kHamming, 1, 44100, 8000).empty());
  EXPECT_EQ(DesignLowPassFir(Window::kHamming, 31, 44100, 8000).size(), 31u);
}

TEST(DesignLowPassFir, EveryWindowIsSymmetricAndLeavesTheCentreAlone) {
  // The numbers run through the whole enumeration, from kRectangular to kFlatTop.
  for (int window = 1; window <= 14; ++window) {
    SCOPED_TRACE(window);
    auto taps = DesignLowPassFir(static_cast<Window>(window), 31, 44100, 8000);
    // The flat top's sum is no 1 in its middle.
    double centre = window == 14 ? 4.64 : 1;
    // The ideal middle tap is twice the cut-off over the rate, 0.363, times the window's own
    // middle.
    EXPECT_NEAR(taps[15], centre * 2 * 8000 / 44100, 0.001);
    for (int i = 0; i < 15; ++i) EXPECT_NEAR(taps[i], taps[30 - i], 1e-6);
  }
}

}  // namespace
}  // namespace dsp
