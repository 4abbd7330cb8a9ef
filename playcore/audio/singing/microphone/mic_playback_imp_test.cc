/*
 * Calls the engine's two transport methods directly, so that capture and playout alternate in a
 * fixed order and each played block can be predicted from the captured ones. Most blocks are 480
 * stereo frames at 48 kHz, which is 10 ms and therefore one percent of the fade. The mixer and
 * output tests go through Init and Start with replaced mixer lines or a failing device, and the
 * last two tests check the level and the suppressor without an engine.
 */
#include "playcore/audio/singing/microphone/mic_playback_imp.h"

#include <gtest/gtest.h>

#include <future>
#include <map>
#include <random>
#include <thread>

#include "common/unknown.h"
#include "platform/base/waitable_event.h"
#include "platform/sound/capture/mixer_lines.h"
#include "platform/sound/silent_device.h"
#include "platform/sound/testing/test_device.h"
#include "playcore/audio/singing/microphone/mic_level.h"

namespace playcore {
namespace {

using Samples = std::vector<int16_t>;

// The test takes the place of the module's threads.
class MicEngine : public testing::Test {
 protected:
  // In the default mode, hardware monitoring, Play would deliver nothing but zeros.
  MicEngine() { engine_.SetPlaybackMode(kSoftwareMonitoring); }

  void Capture(int16_t value, int frames = 480) {
    engine_.RecordedDataIsAvailable(Samples(2 * frames, value).data(), frames, 2, 48000, 0);
  }
  Samples Play(int frames = 480) {
    // The -1 shows up wherever the engine counts a sample as delivered without writing it.
    Samples samples(2 * frames, -1);
    samples.resize(2 * engine_.NeedMorePlayData(samples.data(), frames, 2, 48000));
    return samples;
  }
  void PassTheFade() {
    // A hundred blocks of 10 ms bring the fade to 1,000 ms, so the next block has full volume.
    // Playing each one leaves the queue empty.
    for (int i = 0; i < 100; ++i) Capture(0), Play();
  }

  MicPlaybackImp engine_;
};

TEST_F(MicEngine, FadesInAndKeepsTheSixNewestFrames) {
  EXPECT_EQ(Play(), Samples(960, 0));
  for (int block = 0; block <= 100; ++block) {
    Capture(10000);
    EXPECT_NEAR(Play()[0], 100 * block, 6);
  }
  for (int16_t value = 1; value <= 9; ++value) Capture(value);
  // Blocks 7, 8 and 9 each overwrote the oldest waiting frame, which lost 1, 2 and 3. The final 0
  // is the silence of an empty queue.
  for (int16_t value : {4, 5, 6, 7, 8, 9, 0}) EXPECT_EQ(Play(), Samples(960, value));
}

TEST_F(MicEngine, DeliversNoMoreThanThereIsRoomFor) {
  struct Effects : zenmo::Implements<IExternalDSPSet> {
    bool Flush() override { return ++flushes; }
    bool Process(void*, int, void*, int* size, int, int, int, int) override {
      *size = bytes;
      return answer;
    }
    int flushes = 0;
    int bytes = 0;
    bool answer = false;
  };
  PassTheFade();
  Capture(7);
  // The other 380 frames are gone, so the next Play starts with a new capture.
  EXPECT_EQ(Play(100), Samples(200, 7));

  const auto effects = zenmo::Make<Effects>();
  engine_.SetEffectProcessor(effects.get());
  EXPECT_EQ(effects->flushes, 1);
  const struct {
    int bytes;
    bool answer;
    size_t frames;
  } cases[] = {{1 << 20, true, 480}, {-8, true, 0}, {400, true, 100}, {400, false, 480}};
  for (const auto& c : cases) {
    effects->bytes = c.bytes;
    effects->answer = c.answer;
    Capture(7);
    EXPECT_EQ(Play(), Samples(2 * c.frames, 7));
  }
}

TEST_F(MicEngine, ClearingACallbackWaitsForItsCall) {
  struct Meter : IVolumeCallback {
    void OnVolumeLevel(int) override { entered.Signal(), leave.Wait(); }
    base::WaitableEvent entered{true, false}, leave{true, false};
  } meter;
  engine_.SetVolumeCallback(&meter);
  std::jthread capture([this] { Capture(1); });
  meter.entered.Wait();
  auto cleared = std::async(std::launch::async, [this] { engine_.SetVolumeCallback(nullptr); });
  // The capture thread holds the callback lock while it sits in OnVolumeLevel, so the setter can't
  // return yet.
  EXPECT_EQ(cleared.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
  // Needed before the scope ends: the destructors of `cleared` and `capture` wait for their
  // threads, and `meter` is destroyed after both.
  meter.leave.Signal();
}

TEST_F(MicEngine, SwitchesTheCardsMicrophoneLinesOnForHardwareMonitoringOnly) {
  // No mixer is there yet, but the mode is stored, and Start below acts on it.
  EXPECT_FALSE(engine_.SetPlaybackMode(kHardwareMonitoring));
  using Muted = std::map<std::wstring, bool>;
  Muted muted;
  sound::MixerLines lines;
  for (const wchar_t* name : {L"Master", L"Front MIC", L"Pink In"}) {
    lines.push_back({name, [&muted, name](bool mute) { muted[name] = mute; }});
  }
  sound::SetMixerLines(lines);
  const Muted on = {{L"Front MIC", false}, {L"Pink In", false}};
  const Muted off = {{L"Front MIC", true}, {L"Pink In", true}};
  ASSERT_TRUE(engine_.Init(false, false, false));
  EXPECT_TRUE(engine_.Start());
  EXPECT_EQ(muted, on);
  engine_.Stop();
  EXPECT_EQ(muted, off);
  for (int mode : {0, 1, 0, -1}) {
    EXPECT_TRUE(engine_.SetPlaybackMode(mode));
    EXPECT_EQ(muted, mode == 0 ? on : off);
  }
  // The lines refer to the local `muted`, and the next fixture's constructor would switch them
  // again.
  sound::SetMixerLines(std::nullopt);
}

TEST_F(MicEngine, CapturesOnWhenTheOutputFails) {
  auto device = std::make_shared<sound::TestDevice>(std::make_shared<sound::SilentDevice>());
  device->error = sound::kDeviceBusy;
  const auto listed = sound::AddPcmDevice(device);
  EXPECT_FALSE(engine_.EnsureCapturing());
  ASSERT_TRUE(engine_.Init(false, false, false));
  ASSERT_TRUE(engine_.SetPlayoutDevice(1));
  EXPECT_FALSE(engine_.Start());
  EXPECT_EQ(errno, EBUSY);
  // The capture survived the failed Start, so nothing is started anew on the busy output.
  EXPECT_TRUE(engine_.EnsureCapturing());
}

TEST(MicLevel, IsThatOfTheLoudestRunInTheFirstHalf) {
  Samples samples(960, 0);
  std::fill(samples.begin() + 480, samples.end(), 32767);
  EXPECT_EQ(MicLevelOfFrame(samples.data(), 480, 2), 0);
  // The last run of 16 samples that ends within the first 480. Its mean of 32,768 is capped at
  // 32,767, which gives exactly 100.
  std::fill_n(samples.begin() + 464, 16, -32768);
  EXPECT_EQ(MicLevelOfFrame(samples.data(), 480, 2), 100);
  // Fifteen samples are less than one run of 16, so even loud ones count for nothing.
  EXPECT_EQ(MicLevelOfFrame(samples.data() + 480, 15, 2), 0);
}

// At 22,050 Hz a block is less than 10 ms, which the library would refuse.
TEST(NsSuppression, SuppressesEveryBlockAndLosesNoTimeAtAnyRate) {
  std::minstd_rand random;
  for (int rate : {8000, 11025, 22050, 44100}) {
    SCOPED_TRACE(rate);
    NsSuppression suppressor;
    webrtc::AudioFrame frame;
    Samples noise(rate / 100 * 2);
    double seconds = 0;
    for (int block = 0; block < 600; ++block) {
      for (int16_t& sample : noise) sample = random() % 1000;
      frame.UpdateFrame(1, 0, noise.data(), rate / 100, rate, frame.kNormalSpeech,
                        frame.kVadUnknown, 2);
      const bool suppressed = suppressor.Process(&frame, 10);
      ASSERT_EQ(suppressed, frame.samples_per_channel_ > 0);
      seconds += 1.0 * frame.samples_per_channel_ / frame.sample_rate_hz_;
    }
    // At 22,050 Hz that is 600 blocks of 220 frames, about 5.986 s. The tolerance leaves room for
    // a last block still being gathered.
    EXPECT_NEAR(seconds, 600.0 * (rate / 100) / rate, 0.015);
  }
}

}  // namespace
}  // namespace playcore
