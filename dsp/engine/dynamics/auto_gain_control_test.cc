/*
 * Checks the automatic gain at two edges, a block without frames and a long silence.
 */
#include "dsp/engine/dynamics/auto_gain_control.h"

#include <gtest/gtest.h>

#include <vector>

namespace dsp {
namespace {

TEST(AutoGainControl, ABlockWithoutFramesLeavesTheGainAlone) {
  AutoGainControl control;
  float frame[2] = {0.5f, 0.5f};
  control.Process(frame, 0, 2);
  control.Process(frame, 1, 2);
  EXPECT_EQ(frame[0], 0.5f);
}

TEST(AutoGainControl, SilenceRaisesTheGainSlowlyToItsMaximum) {
  AutoGainControl control;
  control.SetRatio(3);
  control.SetMaximumGain(4);
  auto gain_after = [&](int blocks) {
    std::vector<float> silence(2048);
    for (int i = 0; i < blocks; ++i) control.Process(silence.data(), 1024, 2);
    float probe[2] = {1e-6f, 1e-6f};
    // The probe runs through a copy, so that measuring leaves the control as the silence left it.
    // The silences add up: the second figure is read after 410 blocks.
    AutoGainControl copy = control;
    copy.Process(probe, 1, 2);
    return probe[0] / 1e-6f;
  };
  EXPECT_LT(gain_after(10), 1.5);
  EXPECT_NEAR(gain_after(400), 4, 1e-3);
}

}  // namespace
}  // namespace dsp
