#include "playcore/formats/matroska/matroska_splitter.h"

#include <gmock/gmock.h>

#include "platform/graph/transform_filter.h"
#include "playcore/formats/testing/matroska_files.h"
#include "playcore/formats/testing/played_samples.h"

namespace playcore {
namespace {

using namespace test;

std::vector<std::string> PlayedTimes(SmallGraph* graph, int64_t position = 0) {
  std::vector<std::string> times;
  for (const PlayedSample& sample : graph->Play(position)) {
    times.push_back(sample.data + ' ' + std::to_string(sample.start / 10'000) + '-' +
                    std::to_string(sample.stop / 10'000));
  }
  return times;
}

TEST(MatroskaSplitter, SharesTheTimeOfABlockAmongItsFrames) {
  const std::string three_frames = std::string("\2\1\1", 3) + "abc";
  const MatroskaFile file{
      .tracks = TrackEntry(1, 2, "A_FLAC"),
      .clusters = {{1000, Block(1, 0, three_frames, 0x82) + Block(1, 60, "d") + Block(1, 60, "e") +
                              Block(1, 80, three_frames, 0x82)}},
      .info = Element(kTimecodeScale, 1'000'000) +
              Element(kDuration, BigEndian(0x44894000, 4))};  // 1098 ms
  SmallGraph graph(file.Bytes(), zenmo::Make<MatroskaSplitter>(nullptr, nullptr));
  EXPECT_THAT(PlayedTimes(&graph),
              testing::ElementsAre("a 1000-1020", "b 1020-1040", "c 1040-1060", "d 1060-1060",
                                   "e 1060-1080", "a 1080-1086", "b 1086-1092", "c 1092-1098"));
  EXPECT_THAT(PlayedTimes(&graph, 10'700'000),
              testing::ElementsAre("e -10-10", "a 10-16", "b 16-22", "c 22-28"));
}

// A decoder that can't do anything with the frame "b".
class PickyDecoder : public base_classes_port::TransformFilter {
 public:
  PickyDecoder() : TransformFilter("picky decoder", nullptr, GUID_NULL) {}
  HRESULT CheckInputType(const MediaType*) override { return S_OK; }
  HRESULT CheckTransform(const MediaType*, const MediaType*) override { return S_OK; }
  HRESULT GetMediaType(int position, MediaType* out) override {
    *out = input()->current_type();
    return position == 0 ? S_OK : VFW_S_NO_MORE_ITEMS;
  }
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override {
    *requested = {.count = 1, .size = 1, .align = 1, .prefix = 0};
    AllocatorProperties actual;
    return allocator->SetProperties(requested, &actual);
  }
  HRESULT Receive(IMediaSample* sample) override {
    BYTE* data = nullptr;
    sample->GetPointer(&data);
    return *data == 'b' ? E_FAIL : output()->Deliver(sample);
  }
};

TEST(MatroskaSplitter, GoesOnBehindAFrameThatIsRefused) {
  const MatroskaFile file{
      .tracks = TrackEntry(1, 2, "A_FLAC"),
      .clusters = {{0, Block(1, 0, "a") + Block(1, 20, "b") + Block(1, 40, "c")}}};
  SmallGraph graph(file.Bytes(), zenmo::Make<MatroskaSplitter>(nullptr, nullptr),
                   zenmo::Make<PickyDecoder>());
  EXPECT_THAT(PlayedTimes(&graph), testing::ElementsAre("a 0-20", "c 40-40000"));
}

TEST(MatroskaSplitter, NamesItsPins) {
  const MatroskaFile file{
      .tracks = H264TrackEntry(2) + TrackEntry(3, 2, "A_FLAC") + TrackEntry(5, 2, "A_FLAC"),
      .clusters = {{0, Block(3, 0, "a")}}};
  auto splitter = zenmo::Make<MatroskaSplitter>(nullptr, nullptr);
  SmallGraph graph(file.Bytes(), splitter, nullptr, 1);
  ASSERT_EQ(splitter->GetPinCount(), 4);
  EXPECT_EQ(splitter->GetPin(0)->object_name(), "MKVSplOutput - Track 2, Video 1");
  EXPECT_EQ(splitter->GetPin(1)->object_name(), "MKVSplOutput - Track 3, Audio 1");
  EXPECT_EQ(splitter->GetPin(2)->object_name(), "MKVSplOutput - Track 5, Audio 2");
}

}  // namespace
}  // namespace playcore
