/*
 * Converts a steady sound and then silence with one stage, and checks that Declick leaves the
 * level flat at the start and at the end. The order matters: the second conversion carries the
 * filters' past from the first.
 */
#include "playcore/formats/dsd/pcm/dsd_pcm_stage.h"

#include <gtest/gtest.h>

#include <cmath>

#include "playcore/formats/dsd/testing/dsd_sound.h"

namespace playcore {
namespace {

// Two channels that stand still at levels of their own: without the cure the
// filters ring at both ends.
TEST(DsdPcmStage, TakesTheClickOutOfBothEnds) {
  const float kLevels[] = {0.5, -0.3};
  // 37632 bits a channel make 4704 bytes, so 9408 for both, and 588 samples of PCM each at 64 bits
  // a sample.
  const DsdSound sound = Modulate([&](int channel, double) { return kLevels[channel]; }, 8 * 4704);
  const std::vector<uint8_t> silence(9408, 0xAA);
  DsdPcmStage stage;
  ASSERT_EQ(stage.Init(2, 2822400, 44100), 0);
  const int delay = std::ceil(stage.converter().delay());

  std::vector<float> pcm(2 * 588);
  stage.converter().convert(sound.bytes.data(), pcm.data(), 9408);
  std::vector<float> untouched = pcm;
  // One frame short of twice the delay, Declick must leave the samples alone.
  stage.Declick(untouched.data(), 2 * delay - 1, DsdPcmStage::kStart);
  EXPECT_EQ(untouched, pcm);
  stage.Declick(pcm.data(), 588, DsdPcmStage::kStart);
  // `i` counts the samples of both channels, so `i / 2` is the frame.
  for (int i = 2 * (delay + 1); i < 2 * 588; ++i) {
    EXPECT_NEAR(pcm[i], kLevels[i % 2] * 0.99527, 1e-3) << i / 2;
  }

  stage.converter().convert(silence.data(), pcm.data(), 9408);
  stage.Declick(pcm.data(), 588, DsdPcmStage::kEnd);
  for (int i = 0; i < 2 * (delay - 1); ++i) {
    EXPECT_NEAR(pcm[i], kLevels[i % 2] * 0.99527, 1e-3) << i / 2;
  }
}

}  // namespace
}  // namespace playcore
