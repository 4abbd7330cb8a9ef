// Whole graphs, from a source to what a listener hears.
#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "platform/graph/trans_in_place_filter.h"
#include "platform/sound/renderers/audio_renderers.h"
#include "platform/sound/silent_device.h"
#include "platform/sound/testing/test_device.h"
#include "platform/sound/testing/test_playback.h"
#include "platform/sound/wav_file_device.h"

namespace {

using sound::Stretch;
using sound::StretchesOf;

constexpr int kRate = TestSource::kRate;
// REFERENCE_TIME counts units of 100 ns, so this is 10000.
constexpr REFERENCE_TIME kMillisecond = kUnitsPerSecond / 1000;

// Passes everything on.
class PassingFilter : public base_classes_port::TransInPlaceFilter {
 public:
  PassingFilter() : TransInPlaceFilter("Pass", nullptr, GUID_NULL, nullptr) {}
  HRESULT CheckInputType(const MediaType* type) override { return S_OK; }
  HRESULT Transform(IMediaSample*) override { return S_OK; }
};

// With the system's renderer.
class Player : public sound::TestPlayback {
 public:
  explicit Player(int64_t frames) : TestPlayback(frames) {
    EXPECT_EQ(S_OK, CoCreateInstance(CLSID_DSoundRender, nullptr, IBaseFilter::kIid,
                                     renderer.ReceiveVoid()));
    scoped_refptr<IPin> input;
    EXPECT_EQ(S_OK, renderer->FindPin(L"In", input.Receive()));
    Connect(filter.get(), renderer.get(), input.get());
  }

  bool HasEvent() {
    LONG code;
    intptr_t param1, param2;
    return SUCCEEDED(events->GetEvent(&code, &param1, &param2));
  }

  scoped_refptr<PassingFilter> filter = zenmo::Make<PassingFilter>();
  scoped_refptr<IBaseFilter> renderer;
};

class PlaybackTest : public testing::Test {
 protected:
  ~PlaybackTest() override { sound::SetDefaultPcmDevice(nullptr); }

  // Has to be called before a Player is made, whose renderer plays on the default device. The file
  // is named after the test, so tests don't write over each other's. One left from an earlier run
  // is removed, as WaitUntilHeard would take its frames for new ones.
  std::shared_ptr<sound::TestDevice> PlayToFile() {
    const auto* test = testing::UnitTest::GetInstance()->current_test_info();
    path_ = test::PathForMedia(std::string(test->name()) + ".wav");
    std::filesystem::remove(path_);
    const auto device = std::make_shared<sound::TestDevice>(
        std::make_shared<sound::WavFileDevice>(base::FilePath::FromUTF8(path_)));
    sound::SetDefaultPcmDevice(device);
    return device;
  }
  std::vector<uint32_t> Heard() { return sound::FramesIn(path_); }
  // However late a busy machine is.
  void WaitUntilHeard(int64_t frame) {
    for (;;) {
      const std::vector<uint32_t> heard = Heard();
      // Any frame at or beyond the wanted one ends the wait, so it can't be used for a frame
      // before one already in the file. There is no time limit.
      if (std::ranges::any_of(heard, [frame](uint32_t one) { return one >= frame; })) return;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }

  std::string path_;
};

TEST_F(PlaybackTest, IsHeardSampleForSampleAndEndsOnce) {
  PlayToFile();
  // The extra 123 frames keep the length from being a round part of a second, so a remainder lost
  // at the end would show.
  constexpr int64_t kFrames = kRate / 2 + 123;
  Player player(kFrames);
  const auto before = base::TimeTicks::Now();
  EXPECT_EQ(S_OK, player.control->Run());
  EXPECT_EQ(EC_COMPLETE, player.WaitForEvent().code);
  const double took = (base::TimeTicks::Now() - before).InSecondsF();
  // The last sample has been heard when the end is reported.
  const std::vector<uint32_t> heard = Heard();
  ASSERT_EQ(kFrames, static_cast<int64_t>(heard.size()));
  for (int64_t i = 0; i < kFrames; ++i) ASSERT_EQ(TestSource::Frame(i), heard[i]);
  EXPECT_GE(took, 0.5);
  EXPECT_EQ(TestSource::TimeOf(kFrames), player.Position());
  EXPECT_EQ(S_OK, player.control->Pause());
  EXPECT_EQ(S_OK, player.control->Run());
  EXPECT_EQ(S_OK, player.control->Stop());
  // Running again at the end must not report the end a second time.
  EXPECT_FALSE(player.HasEvent());
}

TEST_F(PlaybackTest, PauseFreezesThePositionAndLosesNothing) {
  const auto device = PlayToFile();
  Player player(10 * kRate);
  player.control->Run();
  WaitUntilHeard(kRate / 10);
  EXPECT_EQ(S_OK, player.control->Pause());
  // Read once after Pause has returned; the ten turns that follow last 100 ms or more, in which a
  // position that still moved would show.
  const REFERENCE_TIME frozen = player.Position();
  // Each takes 10 ms at least.
  for (const int turns = device->turns + 10; device->turns < turns;) {
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  EXPECT_EQ(frozen, player.Position());
  EXPECT_EQ(S_OK, player.control->Run());
  EXPECT_GE(player.Position(), frozen);
  WaitUntilHeard(TestSource::FrameAt(frozen) + kRate / 2);  // beyond what was queued
  player.control->Stop();
  const std::vector<uint32_t> heard = Heard();
  const std::vector<Stretch> runs = StretchesOf(heard);
  // A single stretch means that no frame was dropped or repeated across the pause.
  ASSERT_EQ(1u, runs.size());
  EXPECT_EQ(1, runs[0].first);
  // The pause itself is heard as silence.
  EXPECT_GT(std::ssize(heard), runs[0].end + kRate / 20);
}

// The targets rise from 2 to 5 and 8 s, because WaitUntilHeard would return at once for a frame
// behind those already in the file. Each seek has to begin a new stretch exactly at its target.
TEST_F(PlaybackTest, SeeksWhileRunningPausedAndStopped) {
  PlayToFile();
  constexpr REFERENCE_TIME kFirst = 2 * kUnitsPerSecond, kSecond = 5 * kUnitsPerSecond,
                           kThird = 8 * kUnitsPerSecond;
  Player player(10 * kRate);
  player.control->Run();
  WaitUntilHeard(1);
  EXPECT_EQ(S_OK, player.Seek(kFirst));
  // While running, the position is moving already, so only a range can be checked; after the seeks
  // when paused and stopped it has to be exact.
  EXPECT_GE(player.Position(), kFirst);
  EXPECT_LT(player.Position(), kSecond);
  WaitUntilHeard(2 * kRate);
  player.control->Pause();
  EXPECT_EQ(S_OK, player.Seek(kSecond));
  EXPECT_EQ(kSecond, player.Position());
  player.control->Run();
  WaitUntilHeard(5 * kRate);
  player.control->Stop();
  EXPECT_EQ(S_OK, player.Seek(kThird));
  EXPECT_EQ(kThird, player.Position());
  LONGLONG end = kThird + kUnitsPerSecond / 10;
  // The null start with flags of 0 leaves the current position alone; only the end is set, 100 ms
  // after the target.
  EXPECT_EQ(S_OK, player.seeking->SetPositions(nullptr, 0, &end, AM_SEEKING_AbsolutePositioning));
  EXPECT_EQ(kThird, player.Position());
  player.control->Run();
  EXPECT_EQ(EC_COMPLETE, player.WaitForEvent().code);
  EXPECT_EQ(end, player.Position());

  const std::vector<Stretch> runs = StretchesOf(Heard());
  ASSERT_EQ(4u, runs.size());
  EXPECT_EQ(2 * kRate, runs[1].first);
  EXPECT_EQ(5 * kRate, runs[2].first);
  EXPECT_EQ(8 * kRate, runs[3].first);
  EXPECT_EQ(8 * kRate + kRate / 10, runs[3].end);
}

TEST_F(PlaybackTest, WhatLiesBeforeTheTargetIsNotHeard) {
  PlayToFile();
  Player player(kRate);
  player.source->set_seeks_to_samples();
  // The target lies 777 frames past the half second. If the renderer didn't cut off what comes
  // before time 0, the stretch would begin before it.
  constexpr int64_t kTarget = kRate / 2 + 777;
  EXPECT_EQ(S_OK, player.Seek(TestSource::TimeOf(kTarget)));
  player.control->Run();
  EXPECT_EQ(EC_COMPLETE, player.WaitForEvent().code);
  const std::vector<Stretch> runs = StretchesOf(Heard());
  ASSERT_EQ(1u, runs.size());
  EXPECT_EQ(kTarget, runs[0].first);
}

TEST_F(PlaybackTest, StopKeepsThePosition) {
  const auto device = PlayToFile();
  Player player(10 * kRate);
  player.control->Run();
  WaitUntilHeard(kRate / 2);
  device->stalled = true;  // however long a busy machine takes for the stop
  player.control->Stop();
  device->stalled = false;
  const REFERENCE_TIME stopped = player.Position();
  player.control->Run();
  WaitUntilHeard(TestSource::FrameAt(stopped) + kRate / 4);
  player.control->Stop();
  // When all that the device had taken was heard before the stop, the two are one.
  const std::vector<Stretch> runs = StretchesOf(Heard());
  ASSERT_LE(runs.size(), 2u);
  // Half a second was in the file already, so half of that is a cautious lower bound.
  EXPECT_GT(stopped, 250 * kMillisecond);
  if (runs.size() == 1) return;
  // Playback takes up exactly at the reported position, though the first stretch may end a little
  // before or after it.
  EXPECT_EQ(TestSource::FrameAt(stopped), runs[1].first);
  // What was heard until then ended there, but for the device's own pace.
  EXPECT_NEAR(runs[1].first, runs[0].end, kRate / 4);
}

TEST_F(PlaybackTest, VolumeActsOnWhatIsHeardNow) {
  PlayToFile();
  Player player(10 * kRate);
  auto audio = zenmo::Query<IBasicAudio>(player.renderer);
  player.control->Run();
  WaitUntilHeard(kRate / 10);
  EXPECT_EQ(S_OK, audio->put_Volume(-10000));
  const REFERENCE_TIME muted = player.Position();
  // Long enough for the muting to show: 300 ms pass, while the check below lets at most 200 ms
  // still be audible.
  player.WaitForPosition(muted + 300 * kMillisecond);
  player.control->Stop();
  LONG volume = 0;
  EXPECT_EQ(S_OK, audio->get_Volume(&volume));
  EXPECT_EQ(-10000, volume);
  LONG balance = 0;
  // Tried only after the stop, so that it can't change the frames in the file.
  EXPECT_EQ(S_OK, audio->put_Balance(300));
  EXPECT_EQ(E_INVALIDARG, audio->put_Balance(10001));
  EXPECT_EQ(S_OK, audio->get_Balance(&balance));
  EXPECT_EQ(300, balance);
  const std::vector<uint32_t> heard = Heard();
  const std::vector<Stretch> runs = StretchesOf(heard);
  ASSERT_EQ(1u, runs.size());
  // More than a quarter of a second was queued already. A turn of the device, a tenth of a
  // second at most, may have been under way.
  EXPECT_LE(runs[0].end, TestSource::FrameAt(muted) + kRate / 5);
  // The file goes on after the last audible frame: muted sound is written as silence, not left
  // out.
  EXPECT_GT(heard.size(), runs[0].end);
}

TEST_F(PlaybackTest, ReportsALostDeviceOnceAndRecovers) {
  auto device = std::make_shared<sound::TestDevice>(std::make_shared<sound::SilentDevice>());
  sound::SetDefaultPcmDevice(device);
  Player player(10 * kRate);
  EXPECT_EQ(S_OK, player.control->Run());
  // The loss comes while the graph is running, so it is learnt from an event rather than from the
  // result of Run.
  device->error = sound::kDeviceLost;
  sound::TestPlayback::Event event = player.WaitForEvent();
  EXPECT_EQ(EC_SNDDEV_OUT_ERROR, event.code);
  EXPECT_EQ(sound::kDeviceLost, static_cast<HRESULT>(event.param2));

  // As long as it is gone Run fails, and says nothing new.
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(S_OK, player.control->Stop());
    EXPECT_EQ(sound::kDeviceLost, player.control->Run());
  }
  EXPECT_FALSE(player.HasEvent());
  // Another renderer connects all the same.
  Player second(kRate);
  // Reports are kept per renderer: this one hasn't told of a failure yet, so its Run does.
  EXPECT_EQ(sound::kDeviceLost, second.control->Run());
  EXPECT_EQ(EC_SNDDEV_OUT_ERROR, second.WaitForEvent().code);

  device->error = S_OK;
  // The device is opened by Run and held until Stop, so recovery takes both calls.
  EXPECT_EQ(S_OK, player.control->Stop());
  EXPECT_EQ(S_OK, player.control->Run());
  player.WaitForPosition(player.Position() + 20 * kMillisecond);
  EXPECT_FALSE(player.HasEvent());
  // After a recovery a new failure is reported again, with its own code in param2.
  device->error = E_FAIL;
  event = player.WaitForEvent();
  EXPECT_EQ(EC_SNDDEV_OUT_ERROR, event.code);
  EXPECT_EQ(E_FAIL, static_cast<HRESULT>(event.param2));
}

TEST_F(PlaybackTest, RefusesWhatTheDeviceDoesntPlay) {
  auto device = std::make_shared<sound::TestDevice>(std::make_shared<sound::SilentDevice>());
  device->refuses_all = true;
  sound::SetDefaultPcmDevice(device);
  auto source = zenmo::Make<TestSource>(kRate);
  scoped_refptr<IBaseFilter> renderer;
  scoped_refptr<IPin> input;
  CoCreateInstance(CLSID_AudioRender, nullptr, IBaseFilter::kIid, renderer.ReceiveVoid());
  renderer->FindPin(L"In", input.Receive());
  EXPECT_TRUE(FAILED(source->GetPin(0)->Connect(input.get(), nullptr)));
  // The same pins are used again: a refusal must leave nothing behind that prevents a later
  // connection.
  device->refuses_all = false;
  EXPECT_EQ(S_OK, source->GetPin(0)->Connect(input.get(), nullptr));
  // Each pin lets go of its own end only, so both are called.
  source->GetPin(0)->Disconnect();
  input->Disconnect();
}

TEST_F(PlaybackTest, ListsARendererForEveryDevice) {
  auto device =
      std::make_shared<sound::TestDevice>(std::make_shared<sound::SilentDevice>(), L"Headphones");
  const std::shared_ptr<void> added = sound::AddPcmDevice(device);
  const std::vector<AudioRendererDevice> renderers = GetAudioRendererDevices();
  // The default comes first and the device just added last; a machine may have others in between,
  // so the count is a minimum.
  ASSERT_GE(renderers.size(), 2u);
  EXPECT_EQ(L"Default DirectSound Device", renderers.front().name);
  EXPECT_EQ(L"Headphones", renderers.back().name);
  scoped_refptr<IBasicAudio> audio;
  ASSERT_EQ(S_OK, renderers.back().create(IBasicAudio::kIid, audio.ReceiveVoid()));
  CLSID clsid;
  EXPECT_EQ(S_OK, zenmo::Query<IPersist>(audio)->GetClassID(&clsid));
  EXPECT_EQ(CLSID_DSoundRender, clsid);
  HWND window;
  BOOL mixes;
  EXPECT_EQ(S_OK, zenmo::Query<IAMDirectSound>(audio)->GetFocusWindow(&window, &mixes));

  ASSERT_EQ(S_OK,
            CoCreateInstance(CLSID_AudioRender, nullptr, IBasicAudio::kIid, audio.ReceiveVoid()));
  EXPECT_FALSE(zenmo::Query<IAMDirectSound>(audio));
}

// A thread that waits in a renderer or for a buffer is freed, in whatever order
// the calls come; a device that takes nothing changes nothing about it.
TEST_F(PlaybackTest, NeverHangs) {
  auto device = std::make_shared<sound::TestDevice>(std::make_shared<sound::SilentDevice>());
  sound::SetDefaultPcmDevice(device);
  // The fixed seed makes the order of calls the same in each run; only the timing differs.
  std::mt19937 random(3);
  auto player = std::make_unique<Player>(20 * kRate);
  for (int i = 0; i < 1000; ++i) {
    for (int step = random() % 6; step >= 0; --step) {
      switch (random() % 6) {
        case 0: player->control->Run(); break;
        case 1: player->control->Pause(); break;
        // Targets go up to 21 s in a source of 20 s, so some lie beyond its end.
        case 2: player->Seek(random() % (21 * kUnitsPerSecond)); break;
        case 3: player->control->Stop(); break;
        case 4: device->stalled = random() % 4 == 0; break;
        case 5: std::this_thread::sleep_for(std::chrono::microseconds(random() % 3000)); break;
      }
    }
    // Half of the rounds stop the player; of the others one in eight replaces it, which is one in
    // 16 overall. The new player is made before the old one is destroyed, so two exist for a
    // moment. A thread that isn't freed shows as a test that never ends.
    if (random() % 2) {
      EXPECT_EQ(S_OK, player->control->Stop());
    } else if (random() % 8 == 0) {
      // Released as it is, running perhaps.
      player = std::make_unique<Player>(20 * kRate);
    }
  }
}

}  // namespace
