/*
 * Tests loading through real files and the audio path through Feed, with responses simple enough
 * to predict the output: a single click only scales the signal. The fixture keeps one convolver,
 * so a test can see what a refused file does to a response that was loaded before.
 */
#include "dsp/engine/convolver/corvex_ir.h"

#include <gtest/gtest.h>
#include <sndfile.h>
#include <stdlib.h>

#include <algorithm>

#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

class COrvexIRTest : public testing::Test {
 protected:
  // XDG_DATA_HOME must be set, as a string can't be made from null. Each call overwrites the same
  // file. The float format keeps values beyond full scale and NaN as they are, which the refusals
  // need.
  std::string WriteFile(const std::vector<float>& samples, int channels) {
    std::string path = std::string(getenv("XDG_DATA_HOME")) + "/response.wav";
    SF_INFO info{};
    info.samplerate = 44100;
    info.channels = channels;
    info.format = SF_FORMAT_WAV | SF_FORMAT_FLOAT;
    SNDFILE* file = sf_open(path.c_str(), SFM_WRITE, &info);
    sf_write_float(file, samples.data(), static_cast<sf_count_t>(samples.size()));
    sf_close(file);
    return path;
  }

  bool Load(const std::string& path) {
    const COrvexIR::Kernel kernel = COrvexIR::LoadKernelFile(path);
    // Set even when the load failed, so an empty kernel replaces the earlier one.
    ir_.SetKernel(kernel);
    return kernel[0] && kernel[1];
  }

  COrvexIR ir_;
};

TEST_F(COrvexIRTest, RefusesWhatIsNoStereoResponseAndThenPassesAudio) {
  const struct {
    const char* what;
    std::vector<float> samples;
    int channels;
  } cases[] = {
      {"three channels", std::vector<float>(300, 0.1f), 3},
      {"15 frames", std::vector<float>(15, 0.1f), 1},
      {"no numbers", std::vector<float>(16, NAN), 1},
      {"a damaged sample", std::vector<float>(16, -1e30f), 1},
      {"longer than 95 s", std::vector<float>(COrvexIR::kMaxFileFrames + 1), 1},
  };
  const std::vector<float> noise = StereoNoise(0.5, 100);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // A good response goes in first; otherwise passing audio afterwards would not show that the
    // refusal removed it.
    EXPECT_TRUE(Load(WriteFile(std::vector<float>(16, 1.0f), 1)));
    EXPECT_FALSE(Load(WriteFile(c.samples, c.channels)));
    EXPECT_EQ(Feed(ir_, noise, 100), noise);
  }
  EXPECT_FALSE(Load("/nowhere.wav"));
}

TEST_F(COrvexIRTest, AMonoResponseServesBothChannelsAtHalfLevel) {
  std::vector<float> click(16);
  click[0] = 1;
  ASSERT_TRUE(Load(WriteFile(click, 1)));
  const std::vector<float> noise = StereoNoise(0.5, 8192);
  std::vector<int> sizes;
  const std::vector<float> output = Feed(ir_, noise, 1024, &sizes);
  // Three calls of 1024 leave the block of 4096 incomplete and answer 0. The fourth fills it, and
  // from then on each call gets 1024 frames, starting with the very first input.
  EXPECT_EQ(sizes, (std::vector<int>{0, 0, 0, 1024, 1024, 1024, 1024, 1024}));
  for (size_t i = 0; i < output.size(); ++i) ASSERT_NEAR(output[i], noise[i] / 2, 1e-6);
}

TEST_F(COrvexIRTest, AStereoResponseServesEachChannelItsOwn) {
  std::vector<float> left_only(32);
  left_only[0] = 1;
  ir_.SetKernel(COrvexIR::LoadKernel(left_only, 2));
  const std::vector<float> output = Feed(ir_, StereoNoise(0.5, 4096), 4096);
  // Noise spread evenly up to 0.5 has an RMS of 0.5 / sqrt(3), and the kernel gain halves it. The
  // right response is all zeros, hence exact silence there.
  EXPECT_NEAR(Rms(output, 0, 0, 4096), 0.25 / std::sqrt(3), 0.01);
  EXPECT_EQ(Rms(output, 1, 0, 4096), 0);
}

TEST_F(COrvexIRTest, LimitsSixteenBitAudio) {
  // 4 times the kernel gain of 0.5 doubles full scale, so the limiter has to act. The 0 is there
  // because a response needs two frames.
  ir_.SetKernel(COrvexIR::LoadKernel(std::vector<float>{4, 0}, 1));
  const std::vector<int16_t> output = Feed(ir_, std::vector<int16_t>(8192, 32767), 4096);
  EXPECT_TRUE(std::all_of(&output[0], &output[2 * 255], [](int16_t x) { return x == 0; }));
  EXPECT_TRUE(std::all_of(&output[2 * 255], &output[8192], [](int16_t x) { return x > 32000; }));
}

}  // namespace
}  // namespace dsp
