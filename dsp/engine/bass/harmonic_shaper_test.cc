/*
 * Checks the table against the output by correlating a shaped cosine with each of its first seven
 * harmonics.
 */
#include "dsp/engine/bass/harmonic_shaper.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace dsp {
namespace {

TEST(HarmonicShaper, MakesTheTablesHarmonicsOfAFullScaleSine) {
  HarmonicShaper shaper({0.2f, 0, 0.5f, 0, 0, 0.1f});
  double amplitudes[8] = {};
  for (int i = -44100; i < 44100; ++i) {  // the first second warms up
    const double phase = 2 * std::numbers::pi * 1000 * i / 44100;
    const float y = shaper.Process(static_cast<float>(std::cos(phase)));
    if (i < 0) continue;
    // One second holds whole cycles of every harmonic, so the others cancel out and 2 / 44100
    // turns the sum into an amplitude.
    for (int k = 1; k < 8; ++k) amplitudes[k] += y * std::cos(k * phase) * 2 / 44100;
  }
  const double expected[8] = {0, 0.2, 0, 0.5, 0, 0, 0.1, 0};
  for (int k = 1; k < 8; ++k) EXPECT_NEAR(amplitudes[k], expected[k], 0.001) << k;
}

}  // namespace
}  // namespace dsp
