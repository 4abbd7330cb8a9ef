/*
 * Checks the decoder on AAC files made for the test, played through the splitter. For the channel
 * order, a tone visits one channel after another, and the loudest channel at set times must follow
 * the same way in the decoded sound. The other tests check the sample times after each seek, and
 * which input types are refused.
 */
#include "playcore/formats/aac_decode_filter.h"

#include <algorithm>

#include "playcore/formats/played_samples.h"
#include "playcore/formats/quick_time_splitter.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

// A low tone that wanders from channel to channel, a fifth of a second in each.
std::string MakeWanderingTone(const std::string& layout, int channels) {
  std::string expressions;
  for (int i = 0; i < channels; ++i) {
    // One expression a channel, with "|" between them. eq() is 1 only while floor(t*5) equals the
    // channel's number, so channel 2 sounds from 0.4 to 0.6 s. 400 radians a second are about 64
    // Hz, low enough for the bass channel too.
    expressions += (i ? "|" : "") + std::string("sin(400*t)*eq(floor(t*5),") + std::to_string(i) + ")";
  }
  return test::ReadFile(test::MakeMedia(
      "song.m4a", "-f lavfi -i \"aevalsrc='" + expressions + "':c=" + layout + ":s=48000:d=" +
                      std::to_string(channels / 5.0) + "\" -c:a aac"));
}

// The loudest channel in the middle of each fifth of a second.
std::vector<int> WayOfTone(const std::vector<test::PlayedSample>& samples, int channels) {
  std::vector<int> way;
  for (const test::PlayedSample& sample : samples) {
    // The size of `way` picks the next moment: 0.12 s, 0.32 s, 0.52 s and so on. With five
    // channels a sixth would be at 1.12 s, after the tone's one second.
    const int64_t middle = static_cast<int64_t>(way.size()) * 2'000'000 + 1'200'000;
    // The first sample that reaches the moment is measured, and adds one entry at most.
    if (sample.stop < middle) continue;
    const auto* values = reinterpret_cast<const int16_t*>(sample.data.data());
    std::vector<int64_t> loudness(channels);
    for (size_t i = 0; i < sample.data.size() / sizeof(int16_t); ++i) {
      // The channels are interleaved, so the remainder tells the channel. Absolute values keep the
      // two halves of a wave from cancelling out.
      loudness[i % channels] += std::abs(values[i]);
    }
    way.push_back(static_cast<int>(std::max_element(loudness.begin(), loudness.end()) -
                                   loudness.begin()));
  }
  return way;
}

TEST(AACDecodeFilter, PutsEachChannelWhereItsSpeakerIs) {
  const struct {
    const char* layout;
    // Counts up because the source is written in the order of the speakers. AAC itself puts the
    // centre first, so without the decoder's sorting the way for 5.0 would begin with 1, 2, 0.
    std::vector<int> way;
    // Left, right, centre and the two behind are 0x37; the bass adds 0x8, and the two at the sides
    // add 0x600.
    DWORD mask;
  } cases[] = {
      {"5.0", {0, 1, 2, 3, 4}, 0x37},
      {"5.1", {0, 1, 2, 3, 4, 5}, 0x3F},
      {"7.1", {0, 1, 2, 3, 4, 5, 6, 7}, 0x63F},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.layout);
    const int channels = static_cast<int>(c.way.size());
    test::SmallGraph graph(MakeWanderingTone(c.layout, channels),
                           zenmo::Make<QuickTimeSplitter>(nullptr, nullptr),
                           zenmo::Make<AACDecodeFilter>(nullptr, nullptr));
    EXPECT_EQ(WayOfTone(graph.Play(), channels), c.way);
    EXPECT_EQ(graph.type().Format<WAVEFORMATEXTENSIBLE>()->dwChannelMask, c.mask);
  }
}

TEST(AACDecodeFilter, BeginsAnewWithEachSegment) {
  // 1024 samples at 44,100 Hz, in units of 100 ns.
  constexpr int64_t kFrame = 232'199;
  const std::string song =
      test::ReadFile(test::MakeMedia("song.m4a", "-f lavfi -i sine=440:r=44100:d=1 -c:a aac"));
  test::SmallGraph graph(song, zenmo::Make<QuickTimeSplitter>(nullptr, nullptr),
                         zenmo::Make<AACDecodeFilter>(nullptr, nullptr));
  for (const int64_t position : {0, 0, 5'000'000}) {
    const std::vector<test::PlayedSample> samples = graph.Play(position);
    ASSERT_FALSE(samples.empty());
    // The first frame of a segment gives no sound.
    const int64_t first = (position + kFrame - 1) / kFrame * kFrame;
    // `first` is the position rounded up to a whole frame. For 5,000,000 that is frame 22 at
    // 5,108,378, so sound is expected one frame later, 340,577 after the position.
    EXPECT_NEAR(samples.front().start, first + kFrame - position, 30);
    EXPECT_EQ(samples.front().stop - samples.front().start, kFrame);
    // The song lasts one second; its end may be off by two frames.
    EXPECT_NEAR(samples.back().stop, 10'000'000 - position, 2 * kFrame);
  }
}

TEST(AACDecodeFilter, RefusesWhatItCantDecode) {
  MediaType type;
  type.major_type = MEDIATYPE_Audio;
  type.subtype = SubtypeOfTag(0xFF);
  type.format_type = FORMAT_WaveFormatEx;
  // Announces two bytes that the format block lacks until the insert below.
  type.AllocateFormat<WAVEFORMATEX>()->cbSize = 2;
  auto filter = zenmo::Make<AACDecodeFilter>(nullptr, nullptr);
  EXPECT_EQ(filter->CheckInputType(&type), VFW_E_TYPE_NOT_ACCEPTED);  // too short
  type.format.insert(type.format.end(), {0x12, 0x10});
  EXPECT_EQ(filter->CheckInputType(&type), S_OK);
  type.subtype = SubtypeOfTag(0x55);
  EXPECT_EQ(filter->CheckInputType(&type), VFW_E_TYPE_NOT_ACCEPTED);
}

}  // namespace
}  // namespace playcore
