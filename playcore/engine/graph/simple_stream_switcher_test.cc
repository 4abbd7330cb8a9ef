/*
 * Plays two generated tracks through a filter graph into a wav file, and reads the file while it
 * grows to learn what was heard. The frames of a track count up by one, and Marker sets the top
 * bit in those of the second, so a single 32-bit value tells both track and place. The tests
 * connect the graph, start it, wait for a certain frame and then switch, seek or look at the
 * events.
 */
#include "playcore/engine/graph/simple_stream_switcher.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <thread>

#include "platform/base/encodings.h"
#include "platform/graph/testing/test_source.h"
#include "platform/graph/trans_in_place_filter.h"
#include "platform/sound/renderers/audio_renderer.h"
#include "platform/sound/renderers/audio_renderers.h"
#include "platform/sound/wav_file_device.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

constexpr int kRate = TestSource::kRate;
// The bit that tells the tracks apart. Frame numbers must stay below it.
constexpr uint32_t kSecondTrack = 1u << 31;

// Marks the frames of the second track.
class Marker : public base_classes_port::TransInPlaceFilter {
 public:
  Marker() : TransInPlaceFilter("Marker", nullptr, GUID_NULL, nullptr) {}
  HRESULT CheckInputType(const MediaType*) override { return S_OK; }
  HRESULT Transform(IMediaSample* sample) override {
    BYTE* data = nullptr;
    sample->GetPointer(&data);
    // The fourth byte of a little-endian frame is its highest, so 0x80 there is kSecondTrack:
    // frame 5 becomes 0x80000005.
    for (LONG i = 3; i < sample->GetActualDataLength(); i += 4) data[i] |= 0x80;
    return S_OK;
  }
};

// Two sources, the switcher, and a renderer whose sound is kept.
class SimpleStreamSwitcherTest : public testing::Test {
 protected:
  void Connect(int seconds, int seconds_of_second_track) {
    CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph_.ReceiveVoid());
    first_ = zenmo::Make<TestSource>(int64_t{seconds} * kRate);
    second_ = zenmo::Make<TestSource>(int64_t{seconds_of_second_track} * kRate);
    auto marker = zenmo::Make<Marker>();
    auto renderer = zenmo::Make<sound::AudioRenderer>(
        CLSID_DSoundRender,
        std::make_shared<sound::WavFileDevice>(base::FilePath(base::UTF8ToWide(path_))));
    for (IBaseFilter* filter : std::initializer_list<IBaseFilter*>{
             first_.get(), second_.get(), marker.get(), switcher_.get(), renderer.get()}) {
      graph_->AddFilter(filter, L"filter");
    }
    auto connect = [this](IPin* output, IPin* input) {
      // A failed ASSERT leaves only this lambda. The test is marked as failed, but Connect goes on
      // with the next pins.
      ASSERT_EQ(graph_->ConnectDirect(output, input, nullptr), S_OK);
    };
    connect(first_->GetPin(0), switcher_->GetPin(0));
    connect(second_->GetPin(0), marker->GetPin(0));
    connect(marker->GetPin(1), switcher_->GetPin(1));
    // Comes last because the output takes its type and its allocator from the input connected
    // above.
    connect(switcher_->GetPin(2), renderer->GetPin(0));
    control_ = zenmo::Query<IMediaControl>(graph_);
  }

  std::vector<uint32_t> Heard() const {
    if (!std::filesystem::exists(path_)) return {};
    const std::string file = test::ReadFile(path_);
    // Up to 44 bytes there is only the header, or part of it. Beyond it each frame takes four
    // bytes, and the division drops one that is half written: 50 bytes give one frame.
    if (file.size() <= 44) return {};
    std::vector<uint32_t> frames((file.size() - 44) / 4);
    memcpy(frames.data(), file.data() + 44, 4 * frames.size());
    return frames;
  }
  // Until this track sounds beyond the frame.
  void WaitFor(uint32_t track, uint32_t frame) const {
    auto is_there = [&](uint32_t heard) {
      return (heard & kSecondTrack) == track && (heard & ~kSecondTrack) >= frame;
    };
    for (;;) {
      const std::vector<uint32_t> heard = Heard();
      // Looks at the last frame alone, so frames of the other track before a switch don't matter.
      // There is no time limit; a track that never gets there hangs the test.
      if (!heard.empty() && is_there(heard.back())) return;
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  }
  LONG WaitForEvent() const {
    LONG code = 0;
    intptr_t param1, param2;
    // GetEvent fails as long as no event is queued, so this polls until one comes.
    while (FAILED(zenmo::Query<IMediaEventEx>(graph_)->GetEvent(&code, &param1, &param2))) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return code;
  }

  const std::string path_ = test::PathForMedia("switcher.wav");
  const scoped_refptr<SimpleStreamSwitcher> switcher_ = zenmo::Make<SimpleStreamSwitcher>();
  scoped_refptr<TestSource> first_;
  scoped_refptr<TestSource> second_;
  scoped_refptr<IFilterGraph> graph_;
  scoped_refptr<IMediaControl> control_;
};

TEST_F(SimpleStreamSwitcherTest, GoesOnAtTheSamePlaceInTheOtherTrack) {
  Connect(60, 60);
  control_->Run();
  WaitFor(0, kRate / 2);
  // 5 stands for any index but 0: they all choose the second track.
  EXPECT_EQ(switcher_->Enable(5, 0), S_OK);
  WaitFor(kSecondTrack, kRate);
  EXPECT_EQ(switcher_->Enable(0, 0), S_OK);
  WaitFor(0, 3 * kRate / 2);
  control_->Stop();

  const std::vector<uint32_t> heard = Heard();
  int switches = 0;
  for (size_t i = 1; i < heard.size(); ++i) {
    // The subtraction is unsigned, and the cast makes a jump back negative: from frame 9 to frame
    // 7 the step is -2.
    const int step = static_cast<int>((heard[i] & ~kSecondTrack) - (heard[i - 1] & ~kSecondTrack));
    if ((heard[i] ^ heard[i - 1]) & kSecondTrack) {
      ++switches;
      // The new track may go on a little before or after the old place, but by less than half a
      // second.
      EXPECT_LT(std::abs(step), kRate / 2);
    } else {
      // Within a track no frame may be missing or heard twice.
      ASSERT_EQ(step, 1) << "after " << i;
    }
  }
  EXPECT_EQ(switches, 2);
}

TEST_F(SimpleStreamSwitcherTest, SwitchesWhilePaused) {
  Connect(60, 60);
  control_->Pause();
  EXPECT_EQ(switcher_->Enable(1, 0), S_OK);
  control_->Run();
  WaitFor(kSecondTrack, kRate / 10);
  // Exactly the mark means frame 0 of the second track: what the first one had sent during the
  // pause was flushed, and none of it is heard.
  EXPECT_EQ(Heard().front(), kSecondTrack);
}

TEST_F(SimpleStreamSwitcherTest, TheSongEndsWithTheTrackThatIsHeard) {
  Connect(60, 1);
  control_->Run();
  WaitFor(0, 3 * kRate / 2);
  LONG code;
  intptr_t param1, param2;
  // At 1.5 s the second track, 1 s long, is over, but its input still holds back the end. Only the
  // switch below lets it through to the renderer.
  EXPECT_EQ(zenmo::Query<IMediaEventEx>(graph_)->GetEvent(&code, &param1, &param2), E_ABORT);
  switcher_->Enable(1, 0);
  EXPECT_EQ(WaitForEvent(), EC_COMPLETE);
}

TEST_F(SimpleStreamSwitcherTest, SeeksBothTracks) {
  Connect(60, 60);
  control_->Run();
  WaitFor(0, kRate / 10);
  // The graph seeks through the first source; a splitter has both tracks.
  LONGLONG target = 30 * kUnitsPerSecond;
  second_->SetPositions(&target, AM_SEEKING_AbsolutePositioning, nullptr, 0);
  zenmo::Query<IMediaSeeking>(graph_)->SetPositions(&target, AM_SEEKING_AbsolutePositioning,
                                                    nullptr, 0);
  WaitFor(0, 30 * kRate + kRate / 10);
  switcher_->Enable(1, 0);
  // Without a seek of its own the second track would be near its beginning, far from 30 s.
  WaitFor(kSecondTrack, 30 * kRate + kRate / 5);
}

TEST_F(SimpleStreamSwitcherTest, RefusesATrackOfAnotherFormat) {
  Connect(60, 60);
  second_->GetPin(0)->Disconnect();
  base_classes_port::BasePin* input = switcher_->GetPin(1);
  // Keeps the marker's output pin, since the input forgets its partner when it disconnects.
  scoped_refptr<IPin> decoder = input->partner();
  input->Disconnect();
  MediaType mono = TestSource::Type();
  mono.Format<WAVEFORMATEX>()->nChannels = 1;
  // The input accepts any type, so a mono one can be given to it from its side alone. Enable then
  // finds two different formats.
  ASSERT_EQ(input->ReceiveConnection(decoder.get(), &mono), S_OK);
  EXPECT_EQ(switcher_->Enable(1, 0), VFW_E_TYPE_NOT_ACCEPTED);
  control_->Run();
  // The refusal must leave the first track playing.
  WaitFor(0, kRate / 10);
}

}  // namespace
}  // namespace playcore
