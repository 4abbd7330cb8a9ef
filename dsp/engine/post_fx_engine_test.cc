/*
 * Runs the engine on noise, sines, an impulse and constant levels and checks the delay, the level
 * and the number of frames that come back. RunB sends samples through ProcessB, while the chain A
 * tests call ProcessA. The output lags by 255 frames and carries a gain of 0.998, so tests shift
 * the input or skip the first frames. The preset stability test drives a ReverbUnit alone.
 */
#include "dsp/engine/post_fx_engine.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

std::vector<float> RunB(PostFxEngine& engine, std::vector<float> samples, int block,
                        std::vector<int>* sizes = nullptr) {
  return FeedTo([&](float* data, int frames) { return engine.ProcessB(data, frames); },
                std::move(samples), block, sizes);
}

TEST(PostFxEngine, WithoutStagesOnlyDelaysAndLimits) {
  PostFxEngine engine;
  const std::vector<float> noise = StereoNoise(0.5, 4096);
  const std::vector<float> output = RunB(engine, noise, 1024);
  for (int i = 1000; i < 4096; ++i) {
    ASSERT_NEAR(output[2 * i], noise[2 * (i - 255)] * 0.998, 1e-4);
  }
}

TEST(PostFxEngine, TakesTheRatesOfMusic) {
  PostFxEngine engine;
  EXPECT_FALSE(engine.SetSampleRate(22'049));
  EXPECT_TRUE(engine.SetSampleRate(22'050));
  EXPECT_TRUE(engine.SetSampleRate(1'536'000));
  EXPECT_FALSE(engine.SetSampleRate(1'536'001));
}

TEST(PostFxEngine, TheReverbAnswersWhenMoreThanABlockIsReady) {
  PostFxEngine engine;
  engine.Switch(PostFxEngine::kReverbB, true);
  engine.reverb_b().SetGains(1, 0);
  // The reverb works in blocks of 4096 and answers only when more than 1024 frames are ready.
  // Calls 4 to 6 leave 3072, 2048 and 1024 of the first block, so call 7 gives 0. Call 8 completes
  // the next block and finds 5120; after it the queue no longer runs short.
  const std::vector<int> expected{0, 0, 0, 1024, 1024, 1024, 0, 1024, 1024, 1024, 1024, 1024};
  for (int pass = 0; pass < 2; ++pass) {
    std::vector<int> sizes;
    const std::vector<float> noise = StereoNoise(0.5, 12 * 1024);
    // The eight full answers make the 8192 frames compared below. The tolerance covers the gain of
    // 0.998, which takes 0.001 from a sample of 0.5.
    const std::vector<float> output = RunB(engine, noise, 1024, &sizes);
    EXPECT_EQ(sizes, expected);
    // No frame is lost, and none is left over from before the flush.
    for (int i = 255; i < 8192; ++i) ASSERT_NEAR(output[2 * i], noise[2 * (i - 255)], 0.002);
    engine.Flush();
  }
}

// The energy of an impulse's tail between two times.
double TailEnergy(const std::vector<float>& output, double from, double to) {
  // The squared RMS is a mean over the frames, so windows of different lengths can be compared.
  return std::pow(Rms(output, 0, static_cast<int>(from * 44100), static_cast<int>(to * 44100)), 2);
}

TEST(PostFxEngine, TheTailDecaysInThePresetsTime) {
  const struct {
    int preset;
    double seconds;
  } cases[] = {{0, 1.49}, {6, 4.32}, {7, 3.92}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.preset);
    PostFxEngine engine;
    engine.Switch(PostFxEngine::kReverbB, true);
    engine.reverb_b().LoadPreset(c.preset);
    std::vector<float> impulse(2 * 22 * 4096);
    impulse[0] = impulse[1] = 0.5f;
    const std::vector<float> output = RunB(engine, impulse, 1024);
    // The windows begin one second apart, so their ratio is about the fall per second: near 60 /
    // 1.49 = 40 dB for preset 0. The second must end before 1.95 s, because the reverb holds back
    // 4 of the 88 blocks and the output has only 84 * 1024 frames.
    const double fall =
        10 * std::log10(TailEnergy(output, 0.5, 1.0) / TailEnergy(output, 1.5, 2.0 - 0.1));
    EXPECT_NEAR(60 / fall, c.seconds, 0.12 * c.seconds);
  }
}

TEST(PostFxEngine, EveryPresetIsStable) {
  const struct {
    int rate, every;  // how many presets: the high rate takes long
  } cases[] = {{22050, 1}, {44100, 1}, {192000, 10}};
  for (const auto& [rate, every] : cases) {
    for (int preset = 0; preset < 113; preset += every) {
      SCOPED_TRACE(testing::Message() << "preset " << preset << " at " << rate);
      ReverbUnit unit;
      unit.SetGains(0, 1);
      unit.SetRate(rate);
      unit.LoadPreset(preset);
      std::vector<float> block = StereoNoise(0.5, 4096);
      // This call answers 0, since 4096 ready frames are not more than the 4096 asked for. The
      // reverb of the noise comes out in the first silent call below.
      unit.Process(block.data(), 4096);
      double loudest = 0, last = 0;
      for (int i = 0; i < 3 * rate / 4096; ++i) {
        std::fill(block.begin(), block.end(), 0.0f);
        unit.Process(block.data(), 4096);
        last = Rms(block, 0, 0, 4096);
        loudest = std::max(loudest, last);
      }
      ASSERT_GT(loudest, 1e-5);
      ASSERT_LT(loudest, 10);
      ASSERT_LT(last, loudest / 2);
    }
  }
}

TEST(PostFxEngine, ChainAWidensAndFollowsItsOwnSwitches) {
  PostFxEngine engine;
  engine.Switch(PostFxEngine::kWidenerA, true);
  engine.widener_a().SetWidth(0);
  // All middle at width 0: (L + R) / 2 with sides at half level.
  std::vector<float> left_only(2 * 1024);
  for (int i = 0; i < 1024; ++i) left_only[2 * i] = 0.8f;
  std::vector<float> samples = left_only;
  ASSERT_EQ(engine.ProcessA(samples.data(), 1024), 1024);
  EXPECT_NEAR(samples[2 * 1023], 0.8 * 0.998, 0.001);
  EXPECT_NEAR(samples[2 * 1023 + 1], 0, 0.001);

  engine.widener_a().SetWidth(1);
  samples = left_only;
  // The first frames out were still held back from the run at width 0, so only the last frame is
  // compared.
  engine.ProcessA(samples.data(), 1024);
  EXPECT_NEAR(samples[2 * 1023], 0.8 * 0.998, 0.001);
  EXPECT_NEAR(samples[2 * 1023 + 1], -0.8 / 3 * 0.998, 0.001);
}

TEST(PostFxEngine, TheShaperWarmsUpAndThenBlocksDirectCurrent) {
  PostFxEngine engine;
  engine.Switch(PostFxEngine::kShaperB, true);
  const std::vector<float> direct(2 * 20480, 0.5f);
  const std::vector<float> output = RunB(engine, direct, 1024);
  // Frame 10000 is still the plain input; by frame 10300 the shaper has taken over and the
  // constant level is gone.
  EXPECT_NEAR(output[2 * 10000], 0.5 * 0.998, 0.001);
  EXPECT_LT(std::abs(output[2 * 10300]), 0.001);
}

TEST(PostFxEngine, TheLowPassFollowsItsCrossover) {
  PostFxEngine engine;
  engine.Switch(PostFxEngine::kLowPassB, true);
  const std::vector<float> sine = StereoSine(8000, 0.5, 4096);
  const auto change = [&] {
    // Leaving out the first 1024 frames keeps the delay, the filter's start and what remains of
    // the run before out of the level.
    return Decibels(Rms(RunB(engine, sine, 1024), 1, 1024, 4096) / Rms(sine, 1, 1024, 4096));
  };
  EXPECT_NEAR(change(), 0, 0.1);  // the gain at the cut-off is Q
  engine.SetCrossover(1000);
  EXPECT_NEAR(change(), -38, 0.5);
}

TEST(PostFxEngine, TheShaperTakesAnotherTable) {
  PostFxEngine engine;
  engine.Switch(PostFxEngine::kShaperB, true);
  engine.SetHarmonics({0, 0.5f});
  // The input's period is 100 frames: whatever is left of it would change sign after 50 frames and
  // fail the comparison below.
  const std::vector<float> output = RunB(engine, StereoSine(441, 1, 16384), 1024);
  // Only the octave is left, whose period is 50 frames.
  for (int i = 2 * 15000; i < 2 * 15100; ++i) ASSERT_NEAR(output[i], output[i + 2 * 50], 0.001);
  EXPECT_NEAR(Rms(output, 1, 15000, 16000), 0.5 / std::sqrt(2), 0.005);
}

TEST(PostFxEngine, ChainAPansItsReverbAsTheRecordSays) {
  const struct {
    float x, z;
    // For (1, 0) the source is 90 degrees to the right, 60 of the 300 degrees that lead from the
    // right speaker round the back to the left one: 1 - 60 / 300 = 0.8.
    double right_share;  // of the power
  } cases[] = {{0, 1, 0.5}, {0.5f, 0.86603f, 1}, {-0.5f, 0.86603f, 0}, {1, 0, 0.8}};
  const std::vector<float> noise = StereoNoise(8000, 4 * 4096);
  // A new engine for each run leaves the panning as the only difference, so the ratio of powers
  // shows the squared gains.
  const auto power_with = [&](float x, float z) {
    PostFxEngine engine;
    engine.Switch(PostFxEngine::kReverbA, true);
    EfxReverbProperties record = engine.reverb_a().parameters();
    record.flReflectionsPan[0] = record.flLateReverbPan[0] = x;
    record.flReflectionsPan[2] = record.flLateReverbPan[2] = z;
    engine.reverb_a().SetParameters(record);
    engine.reverb_a().SetGains(0, 1);
    const std::vector<int16_t> output =
        FeedTo([&](int16_t* data, int frames) { return engine.ProcessA(data, frames); },
               std::vector<int16_t>(noise.begin(), noise.end()), 4096);
    return std::pair(std::pow(Rms(output, 0, 0, 8192), 2), std::pow(Rms(output, 1, 0, 8192), 2));
  };
  // Without a direction each speaker has all of it.
  const auto [whole_left, whole_right] = power_with(0, 0);
  ASSERT_GT(whole_left, 1e4);
  for (const auto& c : cases) {
    const auto [left, right] = power_with(c.x, c.z);
    EXPECT_NEAR(left / whole_left, 1 - c.right_share, 0.02) << c.x;
    EXPECT_NEAR(right / whole_right, c.right_share, 0.02) << c.x;
  }
}

}  // namespace
}  // namespace dsp
