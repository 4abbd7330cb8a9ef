/*
 * Checks the filter in two ways: played behind a MatroskaSplitter in a small graph, where the
 * samples that come out are measured, and called directly with media types that are whole, cut off
 * or altered. The media is made by MakeMedia and MakeWanderingTone, and the types are taken from a
 * MatroskaContainer, so the tests lean on the Matroska code as well.
 */
#include "playcore/formats/vorbis/vorbis_decode_filter.h"

#include "playcore/formats/matroska/matroska_container.h"
#include "playcore/formats/matroska/matroska_splitter.h"
#include "playcore/formats/testing/played_samples.h"
#include "playcore/formats/testing/wandering_tone.h"
#include "playcore/formats/vorbis/vorbis_format.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

// A tone of one second at 44.1 kHz. DeliversAllOfTheSound uses song.mkv a second time, as the
// source of the PCM it expects.
std::string MakeSong(const std::string& channels) {
  return test::ReadFile(
      test::MakeMedia("song.mkv",
                      "-f lavfi -i sine=440:r=44100:d=1 -c:a libvorbis -cues_to_front 1 "
                      "-default_mode infer -ac " +
                          channels));
}

TEST(VorbisDecodeFilter, DeliversAllOfTheSound) {
  const std::string song = MakeSong("2");
  test::SmallGraph graph(song, zenmo::Make<MatroskaSplitter>(nullptr, nullptr),
                         zenmo::Make<VorbisDecodeFilter>(nullptr, nullptr));
  const std::string expected = test::ReadFile(
      test::MakeMedia("song.pcm", "-i '" + test::PathForMedia("song.mkv") + "' -f s16le"));
  // Twice: nothing is left over from the first time.
  for (int i = 0; i < 2; ++i) {
    const std::vector<test::PlayedSample> samples = graph.Play();
    size_t bytes = 0;
    // Begins at the first sample's own start, so the first comparison holds by itself; from the
    // second on a gap or overlap above 1.2 ms fails.
    int64_t end = samples.at(0).start;
    for (const test::PlayedSample& sample : samples) {
      EXPECT_NEAR(sample.start, end, 12'000);  // the file's times are in ms
      // Only the last may be shorter than 20 ms, since EndOfStream sends off whatever is gathered.
      EXPECT_TRUE(sample.stop - sample.start >= 200'000 || &sample == &samples.back());
      end = sample.stop;
      bytes += sample.data.size();
    }
    EXPECT_EQ(bytes, expected.size());
  }
  const std::vector<test::PlayedSample> rest = graph.Play(5'000'000);
  ASSERT_FALSE(rest.empty());
  // Packets before the segment are dropped, and the first one decoded after a flush gives no
  // sound, so the sound may begin up to 30 ms late, but not early.
  EXPECT_GE(rest.front().start, 0);
  EXPECT_LT(rest.front().start, 300'000);
}

TEST(VorbisDecodeFilter, PutsEachChannelWhereItsSpeakerIs) {
  for (const test::Layout& layout : {test::kFront, test::kFive, test::kSix, test::kEight}) {
    SCOPED_TRACE(layout.name);
    // Each layout gets a filter of its own: the channel count comes with the headers, and it picks
    // the row of the decoder's order table.
    test::SmallGraph graph(
        test::MakeWanderingTone("song.mkv", layout,
                                "libvorbis -cues_to_front 1 -default_mode infer"),
        zenmo::Make<MatroskaSplitter>(nullptr, nullptr),
        zenmo::Make<VorbisDecodeFilter>(nullptr, nullptr));
    test::ExpectWanderingTone(&graph, layout);
  }
}

MediaType TypeOf(const GUID& major, const GUID& subtype, const GUID& format_type,
                 const std::string& format) {
  return {.major_type = major,
          .subtype = subtype,
          .format_type = format_type,
          .format = {format.begin(), format.end()}};
}

TEST(VorbisDecodeFilter, TakesStreamsWithTheirHeaders) {
  const std::string song = MakeSong("6");
  auto stream = zenmo::Make<MemoryStream>(song.data(), song.size());
  MatroskaContainer container(stream.get());
  std::vector<scoped_refptr<Track>> tracks;
  ASSERT_TRUE(container.Open() && container.GetTracks(tracks));
  const std::vector<MediaType>& types = tracks.at(0)->media_types;
  const std::string block(types.at(0).format.begin(), types.at(0).format.end());
  // Behind the 28 bytes of VorbisHeadersFormat stands the identification header, which has 30
  // bytes in Vorbis.
  const std::string first_header = block.substr(sizeof(VorbisHeadersFormat), 30);
  auto headers = [](const std::string& format) {
    return TypeOf(MEDIATYPE_Audio, MEDIASUBTYPE_VorbisHeaders, FORMAT_VorbisHeaders, format);
  };
  auto ogg = [](const std::string& format) {
    return TypeOf(GUID::Parse("60891713-C24F-4767-B6C9-6CA05B3338FC"),
                  GUID::Parse("E436EB8E-524F-11CE-9F53-0020AF0BA770"),
                  GUID::Parse("95388704-162C-42A9-8149-C3577C12AAF9"), format);
  };
  // The plain type fails here because each case gets a filter without a decoder. Half a block
  // holds less than its sizes promise, 20 bytes are fewer than the 28 of VorbisHeadersFormat, and
  // a first byte of 2 isn't the 1 of an identification header.
  const struct {
    const char* what;
    MediaType type;
    bool accepted;
  } cases[] = {
      {"all headers", types[0], true},
      {"none", types.at(1), false},
      {"cut off", headers(block.substr(0, block.size() / 2)), false},
      {"no room for the sizes", headers(block.substr(0, 20)), false},
      {"the first header alone", ogg(first_header), true},
      {"another header", ogg('\2' + first_header.substr(1)), false},
  };
  for (const auto& c : cases) {
    auto filter = zenmo::Make<VorbisDecodeFilter>(nullptr, nullptr);
    EXPECT_EQ(filter->CheckInputType(&c.type) == S_OK, c.accepted) << c.what;
  }

  auto filter = zenmo::Make<VorbisDecodeFilter>(nullptr, nullptr);
  filter->SetMediaType(PinDirection::kInput, &types[0]);
  // Now the filter has a decoder, so the plain type that failed above is taken.
  EXPECT_EQ(filter->CheckInputType(&types[1]), S_OK);
  MediaType offer;
  EXPECT_EQ(filter->GetMediaType(0, &offer), S_OK);
  EXPECT_EQ(offer.Format<WAVEFORMATEXTENSIBLE>()->dwChannelMask, 0x3Fu);
  EXPECT_EQ(filter->GetMediaType(1, &offer), S_OK);
  EXPECT_EQ(offer.format.size(), sizeof(WAVEFORMATEX));
  EXPECT_EQ(filter->GetMediaType(2, &offer), VFW_S_NO_MORE_ITEMS);
}

}  // namespace
}  // namespace playcore
