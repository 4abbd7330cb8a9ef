// From a source through the audio filter and the player's own renderer to what
// a listener hears.
#include "playcore/audio/audio_render.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <random>
#include <thread>

#include "platform/base/encodings.h"
#include "platform/graph/test_source.h"
#include "platform/sound/direct_sound.h"
#include "platform/sound/silent_device.h"
#include "platform/sound/test_device.h"
#include "platform/sound/wav_file_device.h"
#include "platform/win32/com.h"
#include "playcore/audio/audio_signal_processing_filter.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

constexpr int kRate = TestSource::kRate;
constexpr REFERENCE_TIME kMillisecond = kUnitsPerSecond / 1000;

class Player {
 public:
  explicit Player(int64_t frames) : source(zenmo::Make<TestSource>(frames)) {
    CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph.ReceiveVoid());
    graph->AddFilter(source.get(), L"Source Filter");
    graph->AddFilter(filter.get(), L"ASP Filter");
    graph->AddFilter(renderer.get(), L"Audio Renderer");
    EXPECT_EQ(S_OK, graph->ConnectDirect(source->GetPin(0), filter->GetPin(0), nullptr));
    EXPECT_EQ(S_OK, graph->ConnectDirect(filter->GetPin(1), renderer->GetPin(0), nullptr));
    control = zenmo::Query<IMediaControl>(graph);
    seeking = zenmo::Query<IMediaSeeking>(graph);
    events = zenmo::Query<IMediaEventEx>(graph);
    events->SetNotify([this] { has_events.Signal(); });
  }
  ~Player() { events->SetNotify(nullptr); }

  HRESULT Seek(REFERENCE_TIME position) {
    return seeking->SetPositions(&position, AM_SEEKING_AbsolutePositioning, nullptr, 0);
  }
  void WaitForPosition(REFERENCE_TIME position) {
    LONGLONG now = 0;
    while (seeking->GetCurrentPosition(&now), now < position) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }
  LONG NextEvent(intptr_t* param1) {
    LONG code = 0;
    intptr_t param2;
    while (FAILED(events->GetEvent(&code, param1, &param2))) has_events.Wait();
    return code;
  }
  void PlayToTheEnd() {
    EXPECT_EQ(S_OK, control->Run());
    intptr_t result;
    EXPECT_EQ(EC_COMPLETE, NextEvent(&result));
  }

  base::WaitableEvent has_events{false, false};
  scoped_refptr<IFilterGraph> graph;
  scoped_refptr<TestSource> source;
  scoped_refptr<AudioSignalProcessingFilter> filter =
      zenmo::Make<AudioSignalProcessingFilter>(scoped_refptr<ASPManager>(new ASPManager));
  scoped_refptr<AudioRender> renderer = zenmo::Make<AudioRender>(AudioRender::kDirectSound, 0);
  scoped_refptr<IMediaControl> control;
  scoped_refptr<IMediaSeeking> seeking;
  scoped_refptr<IMediaEventEx> events;
};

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

  // Each frame tells its number. Those that follow each other, without the
  // silence between them.
  struct Stretch {
    int64_t first, end;
  };
  std::vector<Stretch> Heard() {
    const std::string file = test::ReadFile(path_);
    std::vector<Stretch> heard;
    for (size_t i = 44; i + 4 <= file.size(); i += 4) {
      uint32_t frame;
      std::memcpy(&frame, file.data() + i, sizeof(frame));
      if (frame == 0) continue;
      if (heard.empty() || heard.back().end != frame) heard.push_back({frame, frame});
      ++heard.back().end;
    }
    return heard;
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
  EXPECT_NEAR(took, 1.5, 0.2);
}

TEST_F(AudioRenderTest, PauseLosesNothing) {
  PlayToFile();
  Player player(kRate);
  player.control->Run();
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
  PlayToFile();
  Player player(20 * kRate);
  player.control->Run();
  player.WaitForPosition(300 * kMillisecond);
  EXPECT_EQ(S_OK, player.Seek(5 * kUnitsPerSecond));
  player.WaitForPosition(5 * kUnitsPerSecond + 300 * kMillisecond);
  player.control->Stop();
  LONGLONG stopped = 0;
  player.seeking->GetCurrentPosition(&stopped);
  player.control->Run();
  player.WaitForPosition(stopped + 300 * kMillisecond);
  player.control->Stop();

  const auto heard = Heard();
  ASSERT_EQ(heard.size(), 3);
  // A whole second was queued.
  EXPECT_NEAR(heard[0].end, 0.3 * kRate, 0.3 * kRate);
  EXPECT_EQ(heard[1].first, 5 * kRate);
  EXPECT_NEAR(heard[1].end, 5.3 * kRate, 0.3 * kRate);
  EXPECT_EQ(heard[2].first, TestSource::FrameAt(stopped));
}

TEST_F(AudioRenderTest, ASoundBelowATenthOfASecondNeverStarts) {
  PlayToFile();
  Player player(kRate / 10 - 10);
  player.PlayToTheEnd();
  EXPECT_FALSE(std::filesystem::exists(path_));
}

// The streaming thread waits for space that doesn't come.
TEST_F(AudioRenderTest, AStalledDeviceHoldsUpNobodyAndLosesNothing) {
  const auto device = PlayToFile();
  Player player(20 * kRate);
  LONGLONG position = 0;
  const auto run_into_stall = [&] {
    device->stalled = false;
    player.control->Run();
    player.seeking->GetCurrentPosition(&position);
    player.WaitForPosition(position + 150 * kMillisecond);
    device->stalled = true;
    player.WaitForPosition(position + 300 * kMillisecond);
  };
  for (int i = 0; i < 2; ++i) {
    run_into_stall();
    EXPECT_EQ(S_OK, player.control->Pause());
  }
  run_into_stall();
  device->stalled = false;
  player.WaitForPosition(position + 1300 * kMillisecond);  // all that was queued then
  EXPECT_EQ(Heard().size(), 1);
  run_into_stall();
  EXPECT_EQ(S_OK, player.Seek(5 * kUnitsPerSecond));
  run_into_stall();
  EXPECT_EQ(S_OK, player.control->Stop());
  EXPECT_EQ(Heard().size(), 2);
}

TEST_F(AudioRenderTest, NeverHangs) {
  const auto device = PlayToNobody();
  std::mt19937 random(5);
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
        if (random() % 8 == 0) player = std::make_unique<Player>(20 * kRate);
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
  intptr_t result = 0;
  EXPECT_EQ(EC_ERRORABORT, player.NextEvent(&result));
  EXPECT_EQ(DSERR_BUFFERLOST, static_cast<HRESULT>(result));
}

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
  EXPECT_FALSE(connect(AudioRender::kAsio));
  EXPECT_FALSE(connect(AudioRender::kWasapi));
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
  EXPECT_EQ(S_OK, audio->put_Volume(-600));
  EXPECT_EQ(S_OK, audio->get_Volume(&value));
  EXPECT_EQ(value, -600);
  EXPECT_EQ(S_OK, audio->put_Balance(300));
  EXPECT_EQ(S_OK, audio->get_Balance(&value));
  EXPECT_EQ(value, 300);
}

}  // namespace
}  // namespace playcore
