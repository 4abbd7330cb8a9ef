/*
 * Feeds 16-bit sound through the set that a wrapper hands out, and checks which streams it
 * accepts, how its presets change loudness, and how many frames each call returns. Presets are
 * loaded on the wrapper while the sound goes through the set, so each test also relies on both
 * being the same object.
 */
#include "dsp/include/audio_post_process_wrapper.h"

#include <gtest/gtest.h>

#include "dsp/engine/pcm16.h"
#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

class AudioPostProcessWrapperTest : public testing::Test {
 protected:
  AudioPostProcessWrapperTest() { wrapper_.GetExternalDSPSet(set_.Receive()); }

  // In place, 16-bit, 1024 frames at a time.
  std::vector<int16_t> Run(const std::vector<float>& samples, std::vector<int>* sizes = nullptr) {
    std::vector<int16_t> pcm(samples.size());
    std::transform(samples.begin(), samples.end(), pcm.begin(), ToPcm16);
    return FeedTo(
        [&](int16_t* data, int frames) {
          // Starts at -1 so that a call that never sets the size stands out.
          int size = -1;
          EXPECT_TRUE(set_->Process(data, frames * 4, data, &size, 44100, 2, 16, 0));
          return size / 4;
        },
        std::move(pcm), 1024, sizes);
  }

  AudioPostProcessWrapper wrapper_;
  scoped_refptr<IExternalDSPSet> set_;
};

TEST_F(AudioPostProcessWrapperTest, HandsItsSetOutOnlyItself) {
  EXPECT_FALSE(wrapper_.GetExternalDSPSet(nullptr));
  void* face = nullptr;
  // Refused even for the interface that the set does implement.
  EXPECT_EQ(set_->QueryInterface(IExternalDSPSet::kIid, &face), E_NOINTERFACE);

  AudioPostProcessWrapper copy(wrapper_);
  scoped_refptr<IExternalDSPSet> same;
  EXPECT_TRUE(copy.GetExternalDSPSet(same.Receive()));
  EXPECT_EQ(same, set_);
}

TEST_F(AudioPostProcessWrapperTest, RefusesOtherSamplesAndPassesOtherStreams) {
  // Accepted streams are cut to whole frames. Of 91 bytes, mono keeps 90, six channels 7 * 12 = 84
  // and stereo 88; without channels there is no frame to cut to. A refused stream leaves the size
  // at -1.
  const struct {
    const char* what;
    int rate, channels, bits, float_output;
    bool accepted;
    int size;
  } cases[] = {
      {"24 bits", 44100, 2, 24, 0, false, -1},
      {"floats out", 44100, 2, 16, 1, false, -1},
      {"mono", 44100, 1, 16, 0, true, 90},
      {"six channels, whole frames only", 44100, 6, 16, 0, true, 84},
      {"a low rate", 16000, 2, 16, 0, true, 88},
      {"no channels", 44100, 0, 16, 0, true, 91},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::vector<uint8_t> input(91, 0x11), output(91);
    int size = -1;
    EXPECT_EQ(set_->Process(input.data(), 91, output.data(), &size, c.rate, c.channels, c.bits,
                            c.float_output),
              c.accepted);
    EXPECT_EQ(size, c.size);
    for (int i = 0; i < size; ++i) ASSERT_EQ(output[i], 0x11);
  }
}

TEST_F(AudioPostProcessWrapperTest, WithoutReverbEvensOutLoudness) {
  const struct { double amplitude, change; } cases[] = {{0.5, -2.4}, {0.1, 7.8}, {0.02, 9.5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.amplitude);
    wrapper_.LoadPreset(-1);
    const std::vector<float> sine = StereoSine(1000, c.amplitude, 13 * 44100);
    const std::vector<int16_t> output = Run(sine);
    const int from = 12 * 44100, to = from + 22050;
    // Dividing by 32767 brings the 16-bit output to the scale of the float input.
    EXPECT_NEAR(Decibels(Rms(output, 0, from, to) / 32767 / Rms(sine, 0, from, to)), c.change,
                0.15);
  }
}

TEST_F(AudioPostProcessWrapperTest, WithoutReverbAnImpulseHasNoTail) {
  wrapper_.LoadPreset(-1);
  std::vector<float> impulse(2 * 8192);
  impulse[0] = impulse[1] = 0.9f;
  const std::vector<int16_t> output = Run(impulse);
  // The impulse comes out 255 frames late, and everything behind it must be exactly zero.
  EXPECT_GT(output[2 * 255], 20000);
  EXPECT_EQ(Rms(output, 0, 256, 8192), 0);
}

TEST_F(AudioPostProcessWrapperTest, TheReverbGathersBlocksAndStartsAnewAfterAFlush) {
  wrapper_.LoadPreset(0);
  // Three calls only gather; the fourth completes 4096 frames and lets output begin. The second
  // pass has to show the same pattern, which it would not if frames survived the flush.
  const std::vector<int> expected{0, 0, 0, 1024, 1024, 1024, 0, 1024, 1024, 1024, 1024, 1024};
  for (int pass = 0; pass < 2; ++pass) {
    std::vector<int> sizes;
    Run(StereoNoise(0.2, 12 * 1024), &sizes);
    EXPECT_EQ(sizes, expected);
    set_->Flush();
  }
  // Nothing is left of the noise.
  EXPECT_EQ(Run(std::vector<float>(2 * 12 * 1024)), std::vector<int16_t>(2 * 8 * 1024));
}

TEST_F(AudioPostProcessWrapperTest, AChangeOfPresetKeepsTheWaitingFrames) {
  wrapper_.LoadPreset(0);
  Run(StereoNoise(0.2, 3 * 1024));
  wrapper_.LoadPreset(6);
  std::vector<int> sizes;
  Run(StereoNoise(0.2, 1024), &sizes);
  // The fourth block completes the 3072 frames that were waiting before the change. Had they been
  // lost, this call would return 0.
  EXPECT_EQ(sizes, std::vector<int>{1024});
}

TEST_F(AudioPostProcessWrapperTest, PresetsOutsideTheListAreTheGenericOne) {
  wrapper_.LoadPreset(-1);
  wrapper_.LoadPreset(0);
  const std::vector<float> noise = StereoNoise(0.2, 20 * 1024);
  const std::vector<int16_t> generic = Run(noise);
  for (int preset : {113, -2}) {
    SCOPED_TRACE(preset);
    AudioPostProcessWrapper other;
    // Starts from another preset, so that ignoring the number outside the list would be noticed.
    other.LoadPreset(6);
    other.LoadPreset(preset);
    other.GetExternalDSPSet(set_.Receive());
    EXPECT_EQ(Run(noise), generic);
  }
}

}  // namespace
}  // namespace dsp
