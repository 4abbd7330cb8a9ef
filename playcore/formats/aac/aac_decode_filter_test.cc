/*
 * Plays AAC files made for the test through splitter and decoder, and checks the order of the
 * channels and the times of the samples after each seek. The last test needs no graph: it hands
 * types straight to the filter.
 */
#include "playcore/formats/aac/aac_decode_filter.h"

#include "playcore/formats/mp4/quick_time_splitter.h"
#include "playcore/formats/testing/played_samples.h"
#include "playcore/formats/testing/wandering_tone.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

TEST(AACDecodeFilter, PutsEachChannelWhereItsSpeakerIs) {
  for (const test::Layout& layout : {test::kFront, test::kFive, test::kSix, test::kEight}) {
    SCOPED_TRACE(layout.name);
    test::SmallGraph graph(test::MakeWanderingTone("song.m4a", layout, "aac"),
                           zenmo::Make<QuickTimeSplitter>(nullptr, nullptr),
                           zenmo::Make<AACDecodeFilter>(nullptr, nullptr));
    test::ExpectWanderingTone(&graph, layout);
  }
}

TEST(AACDecodeFilter, BeginsAnewWithEachSegment) {
  // 1024 samples at 44,100 Hz, in units of 100 ns.
  constexpr int64_t kFrame = 232'199;
  const std::string song =
      test::ReadFile(test::MakeMedia("song.m4a", "-f lavfi -i sine=440:r=44100:d=1 -c:a aac"));
  test::SmallGraph graph(song, zenmo::Make<QuickTimeSplitter>(nullptr, nullptr),
                         zenmo::Make<AACDecodeFilter>(nullptr, nullptr));
  // Position 0 comes twice to show that a second run starts like the first. At 5,000,000 the first
  // frame heard is number 21, from 4,876,179: it starts at -123,821 and is kept because it ends
  // after 0.
  for (const int64_t position : {0, 0, 5'000'000}) {
    const std::vector<test::PlayedSample> samples = graph.Play(position);
    ASSERT_FALSE(samples.empty());
    // The first frame that it gets gives no sound, and lies before the segment.
    EXPECT_NEAR(samples.front().start, position / kFrame * kFrame - position, 30);
    EXPECT_EQ(samples.front().stop - samples.front().start, kFrame);
    EXPECT_NEAR(samples.back().stop, 10'000'000 - position, 2 * kFrame);
  }
}

TEST(AACDecodeFilter, RefusesWhatItCantDecode) {
  MediaType type;
  type.major_type = MEDIATYPE_Audio;
  type.subtype = SubtypeOfTag(0xFF);
  type.format_type = FORMAT_WaveFormatEx;
  // Announces two bytes of configuration that aren't there yet; the insert below adds them.
  type.AllocateFormat<WAVEFORMATEX>()->cbSize = 2;
  auto filter = zenmo::Make<AACDecodeFilter>(nullptr, nullptr);
  EXPECT_EQ(filter->CheckInputType(&type), VFW_E_TYPE_NOT_ACCEPTED);  // too short
  type.format.insert(type.format.end(), {0x12, 0x10});
  EXPECT_EQ(filter->CheckInputType(&type), S_OK);
  // The same format block under another tag, so the subtype alone causes the refusal.
  type.subtype = SubtypeOfTag(0x55);
  EXPECT_EQ(filter->CheckInputType(&type), VFW_E_TYPE_NOT_ACCEPTED);
}

}  // namespace
}  // namespace playcore
