// From a source through the audio filter and the player's own renderer to what
// a listener hears.
#include "playcore/audio/output/audio_render.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>
#include <thread>

#include "platform/sound/renderers/direct_sound.h"
#include "platform/sound/silent_device.h"
#include "platform/sound/testing/find_endpoint.h"
#include "platform/sound/testing/test_device.h"
#include "platform/sound/testing/test_playback.h"
#include "platform/sound/wav_file_device.h"
#include "playcore/audio/audio_signal_processing_filter.h"
#include "playcore/audio/testing/filter_test.h"

namespace playcore {
namespace {

constexpr int kRate = TestSource::kRate;
constexpr REFERENCE_TIME kMillisecond = kUnitsPerSecond / 1000;

// Source, audio filter and renderer joined into one graph. Members are built in the order of their
// declaration, so filter and renderer both exist when the constructor's body connects them. The
// device has to be set before, since a refused format already fails the connection.
class Player : public sound::TestPlayback {
 public:
  explicit Player(int64_t frames, int mode = AudioRender::kDirectSound, int device = 0)
      : TestPlayback(frames), renderer(zenmo::Make<AudioRender>(mode, device)) {
    Connect(filter.get(), renderer.get(), renderer->GetPin(0));
  }

  void PlayToTheEnd() {
    EXPECT_EQ(S_OK, control->Run());
    EXPECT_EQ(EC_COMPLETE, WaitForEvent().code);
  }

  scoped_refptr<AudioSignalProcessingFilter> filter =
      zenmo::Make<AudioSignalProcessingFilter>(scoped_refptr<ASPManager>(new ASPManager));
  scoped_refptr<AudioRender> renderer;
};

// The default device is global, so the destructor takes it back before another test can play to
// it.
class AudioRenderTest : public testing::Test {
 protected:
  ~AudioRenderTest() override { sound::SetDefaultPcmDevice(nullptr); }

  std::shared_ptr<sound::TestDevice> PlayTo(std::shared_ptr<sound::PcmDevice> inner) {
    auto device = std::make_shared<sound::TestDevice>(std::move(inner));
    sound::SetDefaultPcmDevice(device);
    return device;
  }
  std::shared_ptr<sound::TestDevice> PlayToFile() {
    path_ = test::PathForMedia("heard.wav");
    std::filesystem::remove(path_);
    return PlayTo(std::make_shared<sound::WavFileDevice>(base::FilePath::FromUTF8(path_)));
  }
  std::shared_ptr<sound::TestDevice> PlayToNobody() {
    return PlayTo(std::make_shared<sound::SilentDevice>());
  }

  std::vector<sound::Stretch> Heard() { return sound::StretchesOf(sound::FramesIn(path_)); }
  // Until so many stretches have begun, and the last one has come to this frame. The
  // renderer's clock can't tell: it runs on when a busy machine holds the sound up.
  void WaitUntilHeard(size_t stretches, int64_t frame) {
    for (;;) {
      const std::vector<sound::Stretch> heard = Heard();
      // One stretch too many ends the wait as well, so that a test fails by its count of stretches
      // instead of waiting on.
      if (heard.size() > stretches) return;
      if (heard.size() == stretches && heard.back().end >= frame) return;
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
  }

  std::string path_;
};

TEST_F(AudioRenderTest, IsHeardSampleForSampleInRealTime) {
  PlayToFile();
  constexpr int64_t kFrames = 3 * kRate / 2 + 123;
  Player player(kFrames);
  const auto before = base::TimeTicks::Now();
  player.PlayToTheEnd();
  const double took = (base::TimeTicks::Now() - before).InSecondsF();
  const auto heard = Heard();
  ASSERT_EQ(heard.size(), 1);
  EXPECT_EQ(heard[0].first, 1);
  EXPECT_EQ(heard[0].end, kFrames);
  // The device keeps the time. A busy machine may tell of the end late, but never early.
  EXPECT_GE(took, 1.5);
  EXPECT_LT(took, 10);
}

TEST_F(AudioRenderTest, PauseLosesNothing) {
  PlayToFile();
  Player player(kRate);
  player.control->Run();
  // Pauses at 150, 300, 450, 600 and 750 ms, all inside the one second of sound. A frame lost or
  // repeated at one of them would split the sound into more than one stretch.
  for (int i = 1; i < 6; ++i) {
    player.WaitForPosition(i * 150 * kMillisecond);
    EXPECT_EQ(S_OK, player.control->Pause());
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    player.control->Run();
  }
  player.PlayToTheEnd();
  const auto heard = Heard();
  ASSERT_EQ(heard.size(), 1);
  EXPECT_EQ(heard[0].end, kRate);
}

TEST_F(AudioRenderTest, StopAndSeekForgetWhatWasQueued) {
  const auto device = PlayToFile();
  Player player(20 * kRate);
  // Answers the last frame that may be heard: a turn of the device may be under way.
  const auto stall = [&] {
    // The device stands still with sound in its buffer, and that sound must not be heard when it
    // goes on after the seek or the stop.
    device->stalled = true;
    return Heard().back().end + kRate / 10 + 1;
  };
  player.control->Run();
  WaitUntilHeard(1, kRate / 4);
  const int64_t before_seek = stall();
  EXPECT_EQ(S_OK, player.Seek(5 * kUnitsPerSecond));
  device->stalled = false;
  WaitUntilHeard(2, 5 * kRate + kRate / 4);
  const int64_t before_stop = stall();
  // Or the next start might join the last stretch without a seam.
  player.WaitForPosition(TestSource::TimeOf(before_stop + 1));
  player.control->Stop();
  const REFERENCE_TIME stopped = player.Position();
  device->stalled = false;
  player.control->Run();
  // Any stretch ends at frame 0 or later, so this returns as soon as the third one has begun.
  WaitUntilHeard(3, 0);
  player.control->Stop();

  const auto heard = Heard();
  ASSERT_EQ(heard.size(), 3);
  // A whole second was queued.
  EXPECT_LE(heard[0].end, before_seek);
  EXPECT_EQ(heard[1].first, 5 * kRate);
  EXPECT_LE(heard[1].end, before_stop);
  EXPECT_EQ(heard[2].first, TestSource::FrameAt(stopped));
}

class FlushedRenderTest : public FilterTest {
 protected:
  FlushedRenderTest() : FilterTest(zenmo::Make<AudioRender>(AudioRender::kDirectSound, 0)) {
    sound::SetDefaultPcmDevice(std::make_shared<sound::SilentDevice>());
  }
  ~FlushedRenderTest() override { sound::SetDefaultPcmDevice(nullptr); }
};

// A film's other track may begin behind a gap.
TEST_F(FlushedRenderTest, WaitsForTheTimeOfTheFirstSampleBehindAFlush) {
  source_ = zenmo::Make<Source>(WaveType(WAVE_FORMAT_PCM, 1, 8000, 16));
  ASSERT_EQ(source_->pin()->Connect(filter_->GetPin(0), nullptr), S_OK);
  const auto clock = zenmo::Query<IReferenceClock>(filter_);
  REFERENCE_TIME start, now;
  clock->GetTime(&start);
  filter_->Pause();
  source_->Pause();
  // Stream time 0 falls on this start, so the difference taken below is the stream time at which
  // the last Send has returned.
  filter_->Run(start);
  const std::vector<int16_t> block(100);
  Send(block, 0);
  source_->pin()->DeliverBeginFlush();
  source_->pin()->DeliverEndFlush();
  // 100 frames at 8000 Hz last 12.5 ms and would fit into the output's free space. Written at
  // once, they would let Send return long before the 200 ms, but the first sample behind a flush
  // has to wait for its time.
  Send(block, 200 * kMillisecond);
  clock->GetTime(&now);
  EXPECT_GE(now - start, 200 * kMillisecond);
}

TEST_F(AudioRenderTest, ASoundBelowATenthOfASecondNeverStarts) {
  PlayToFile();
  // Ten frames short of a tenth of a second, below what DSoundOutput wants queued before it plays.
  // The graph still has to complete, since Drain doesn't wait for a sound that hasn't started.
  Player player(kRate / 10 - 10);
  player.PlayToTheEnd();
  EXPECT_FALSE(std::filesystem::exists(path_));
}

// The streaming thread waits for space that doesn't come.
TEST_F(AudioRenderTest, AStalledDeviceHoldsUpNobodyAndLosesNothing) {
  const auto device = PlayToFile();
  Player player(20 * kRate);
  const auto play_on = [&](size_t stretch, int64_t frames) {
    const std::vector<sound::Stretch> heard = Heard();
    device->stalled = false;
    player.control->Run();
    WaitUntilHeard(stretch, (heard.empty() ? 0 : heard.back().end) + frames);
  };
  // Stalls the device in the midst of the sound. The position moves on by the clock even so, and
  // 150 ms of it give the streaming thread time to run out of space.
  const auto run_into_stall = [&](size_t stretch) {
    play_on(stretch, kRate / 7);
    device->stalled = true;
    player.WaitForPosition(player.Position() + 150 * kMillisecond);
  };
  for (int i = 0; i < 2; ++i) {
    run_into_stall(1);
    EXPECT_EQ(S_OK, player.control->Pause());
  }
  // This time the stall ends without a pause. More than a second has to follow in the same
  // stretch, so what was queued is played through and the sound written behind it joins without a
  // seam.
  run_into_stall(1);
  play_on(1, kRate + kRate / 7);  // all that was queued then
  EXPECT_EQ(Heard().size(), 1);
  // Seek and Stop have to return too while a write is waiting, and only the seek begins a new
  // stretch.
  run_into_stall(1);
  EXPECT_EQ(S_OK, player.Seek(5 * kUnitsPerSecond));
  run_into_stall(2);
  EXPECT_EQ(S_OK, player.control->Stop());
  EXPECT_EQ(Heard().size(), 2);
}

// Passes by coming to its end: random calls must not deadlock while the device stalls and
// recovers. The fixed seed repeats the order of the calls, though not the timing of the threads.
TEST_F(AudioRenderTest, NeverHangs) {
  const auto device = PlayToNobody();
  std::mt19937 random(5);
  const auto plugged = sound::AddPcmDevice(device);
  // In the order of Mode. The device has been added before, so that the lists can contain it;
  // DirectSound ignores its index.
  const int indices[] = {static_cast<int>(AudioRender::GetAsioDeviceNames().size()) - 1,
                         sound::FindEndpoint(device.get()), 0};
  auto player = std::make_unique<Player>(20 * kRate);
  for (int i = 0; i < 1500; ++i) {
    switch (random() % 8) {
      case 0:
      case 1: player->control->Run(); break;
      case 2: player->control->Pause(); break;
      case 3: player->Seek(random() % (21 * kUnitsPerSecond)); break;
      case 4: player->control->Stop(); break;
      case 5: device->stalled = random() % 4 == 0; break;
      case 6: std::this_thread::sleep_for(std::chrono::microseconds(random() % 10000)); break;
      case 7:
        if (random() % 8 == 0) {
          const int mode = static_cast<int>(random() % 3);
          // The old player goes first. The assignment below alone would build the new one while
          // the old one still existed.
          player = nullptr;
          player = std::make_unique<Player>(20 * kRate, mode, indices[mode]);
        }
        break;
    }
  }
}

TEST_F(AudioRenderTest, ALostDeviceAbortsTheGraph) {
  const auto device = PlayToNobody();
  Player player(20 * kRate);
  player.control->Run();
  player.WaitForPosition(50 * kMillisecond);
  device->error = sound::kDeviceLost;
  const sound::TestPlayback::Event event = player.WaitForEvent();
  EXPECT_EQ(EC_ERRORABORT, event.code);
  EXPECT_EQ(DSERR_BUFFERLOST, static_cast<HRESULT>(event.param1));
}

// Follows the attempts of DSoundOutput::CreateBuffer. With plain formats refused it takes the
// second, the extensible format in a hardware buffer; without hardware buffers only the third is
// left, in software.
TEST_F(AudioRenderTest, FindsTheWayInWhichADeviceTakesAFormat) {
  const auto device = PlayToNobody();
  device->refuses_plain_formats = true;
  Player extensible_only(kRate);
  device->has_hardware_buffers = false;
  Player without_hardware(kRate);
}

TEST_F(AudioRenderTest, ConnectsOnlyWhereThereIsAnOutput) {
  const auto device = PlayToNobody();
  const auto connect = [](int mode) {
    auto source = zenmo::Make<TestSource>(kRate);
    auto renderer = zenmo::Make<AudioRender>(mode, 0);
    const HRESULT result = source->GetPin(0)->Connect(renderer->GetPin(0), nullptr);
    source->GetPin(0)->Disconnect();
    renderer->GetPin(0)->Disconnect();
    return SUCCEEDED(result);
  };
  EXPECT_TRUE(connect(AudioRender::kAsio));
  EXPECT_TRUE(connect(AudioRender::kWasapi));
  EXPECT_TRUE(connect(AudioRender::kDirectSound));
  EXPECT_FALSE(connect(3));
  device->refuses_all = true;
  EXPECT_FALSE(connect(AudioRender::kDirectSound));
}

TEST_F(AudioRenderTest, KeepsVolumeAndBalance) {
  PlayToNobody();
  Player player(kRate);
  const auto audio = zenmo::Query<IBasicAudio>(player.renderer);
  LONG value = 0;
  // Hundredths of a decibel: 6 dB quieter here, and with the balance below the left channel 3 dB
  // quieter than the right.
  EXPECT_EQ(S_OK, audio->put_Volume(-600));
  EXPECT_EQ(S_OK, audio->get_Volume(&value));
  EXPECT_EQ(value, -600);
  EXPECT_EQ(S_OK, audio->put_Balance(300));
  EXPECT_EQ(S_OK, audio->get_Balance(&value));
  EXPECT_EQ(value, 300);
}

}  // namespace
}  // namespace playcore
