/*
 * Checks when blocks come out, that both sample formats agree, and that layouts other than mono
 * and stereo pass unchanged.
 */
#include "dsp/engine/dynamics/smart_volume.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "dsp/engine/pcm16.h"
#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

TEST(SmartVolume, AnswersFromTheFirstWholeBlockOn) {
  SmartVolume volume;
  std::vector<int> sizes;
  Feed(volume, StereoNoise(0.1, 1280), 256, &sizes);
  // The 1280 frames arrive in five calls. The first 256 don't fill a block of 512; the second call
  // does, and from then on the queue is one call ahead.
  EXPECT_EQ(sizes, (std::vector<int>{0, 256, 256, 256, 256}));
}

TEST(SmartVolume, DoesToSixteenBitSamplesWhatItDoesToFloats) {
  const std::vector<float> noise = StereoNoise(0.3, 2048);
  std::vector<int16_t> pcm(noise.size());
  std::ranges::transform(noise, pcm.begin(), ToPcm16);
  SmartVolume of_floats, of_integers;
  const std::vector<float> wanted = Feed(of_floats, noise, 256);
  const std::vector<int16_t> output = Feed(of_integers, pcm, 256);
  ASSERT_EQ(output.size(), wanted.size());
  // The margin of 3 steps allows for truncation on the way in, which the gain may enlarge, and
  // again on the way out.
  for (size_t i = 0; i < output.size(); ++i) ASSERT_NEAR(output[i], wanted[i] * 32767, 3) << i;
}

TEST(SmartVolume, LeavesOtherLayoutsAlone) {
  SmartVolume volume;
  std::vector<float> frames(3 * 600, 0.3f);
  for (int channels : {3, 0}) {
    volume.SetChannels(channels);
    EXPECT_EQ(volume.Process(frames.data(), 600), 600);
  }
  EXPECT_EQ(frames, std::vector<float>(3 * 600, 0.3f));
  volume.SetChannels(1);
  // A whole block arrives in one call, so the answer comes at once.
  EXPECT_EQ(volume.Process(frames.data(), 512), 512);
  EXPECT_EQ(frames[0], 0);  // the limiter's delay
}

}  // namespace
}  // namespace dsp
