#include "playcore/engine/graph/filter_candidates.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <sstream>

#include "platform/base/encodings.h"
#include "platform/base/native_library.h"
#include "platform/graph/base_filter.h"
#include "playcore/audio/collectors/async_pcm_collector.h"
#include "playcore/engine/graph/create_media_source.h"
#include "playcore/engine/graph/playback_graph_builder.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

using testing::ElementsAre;

// A filter of ours by its name, a stranger's by the first field of its class id.
std::string NameOf(IBaseFilter* filter) {
  if (!filter) return "";
  if (auto* own = dynamic_cast<base_classes_port::BaseFilter*>(filter)) return own->object_name();
  CLSID clsid;
  filter->GetClassID(&clsid);
  return (std::ostringstream() << std::hex << std::uppercase << clsid.Data1).str();
}

std::vector<std::string> NamesOf(const FilterCandidates& candidates) {
  std::vector<std::string> names;
  for (const FilterCandidate& make : candidates) names.push_back(NameOf(make().get()));
  return names;
}

// Its two libraries have every class that they are asked for.
base::FilePath FolderOfAnotherMaker() {
  const std::filesystem::path folder = test::PathForMedia("another_maker");
  std::filesystem::create_directories(folder);
  for (const char* name : {"codecs.so", "quartz.so"}) {
    std::filesystem::copy_file(base::OwnModuleFolder().AsUTF8() + "/filters/idle_filter.so",
                               folder / name, std::filesystem::copy_options::skip_existing);
  }
  return base::FilePath(base::UTF8ToWide(folder.string()));
}

TEST(FilterCandidates, GiveEachClassOfAnotherMakersLibrariesItsTurn) {
  const base::FilePath folder = FolderOfAnotherMaker();
  EXPECT_THAT(NamesOf(SplitterCandidates(folder)),
              ElementsAre("MPEG123Splitter", "MatroskaSplitter", "QuickTimeSplitter", "C35E5024",
                          "C5DCD889", "51EDA091", "7BF2EC6A", "WaveSplitter", "D0F0AAB1",
                          "6325605F", "90267EA3", "9EE6BBB3", "1958BA29", "C721C085", "844BFDA1",
                          "SuperCDSplitter", "D51BD5A2"));
  EXPECT_THAT(NamesOf(AudioDecoderCandidates(folder)),
              ElementsAre("MP3Decoder", "VorbisDecodeFilter", "aac decoder", "10136B34", "725321B5",
                          "88A9F1EA", "ADC27168", "E9D48F16", "B32F557F", "B05F28E9", "26AEC026",
                          "507C3769", "6A08CF80"));
}

// The codec pack plays nearly all of these, too: a row that has stopped working isn't heard.
TEST(FilterCandidates, GiveEachFormatToTheFiltersThatAreMeantForIt) {
  const auto make = [](const char* name, const std::string& options = "") {
    return test::MakeMedia(name, "-f lavfi -i sine=440:r=44100:d=0.5 -ac 2 " + options);
  };
  const std::string cues_first = " -cues_to_front 1 -default_mode infer";
  const char* const kPackSplitter = "Media file splitter";
  const char* const kPackDecoder = "Sound decoder";
  const struct {
    std::string path;
    std::string splitter;
    std::string decoder;
  } cases[] = {
      {make("row.mp3"), "MPEG123Splitter", "MP3Decoder"},
      {make("row.mp2"), "MPEG123Splitter", "MP3Decoder"},
      {make("vorbis.mka", "-c:a libvorbis" + cues_first), "MatroskaSplitter", "VorbisDecodeFilter"},
      {make("flac.mka", "-c:a flac" + cues_first), "MatroskaSplitter", kPackDecoder},
      {make("aac.mka", "-c:a aac" + cues_first), kPackSplitter, kPackDecoder},
      {make("aac.m4a"), "QuickTimeSplitter", "aac decoder"},
      {make("mp3.mp4", "-c:a mp3"), "QuickTimeSplitter", "MP3Decoder"},
      {make("alac.m4a", "-c:a alac"), "QuickTimeSplitter", kPackDecoder},
      {make("ac3.mp4", "-c:a ac3"), "QuickTimeSplitter", kPackDecoder},
      {make("pcm.wav"), "WaveSplitter", ""},
      {make("adpcm.wav", "-c:a adpcm_ms"), "WaveSplitter", kPackDecoder},
      {make("row.flac"), kPackSplitter, kPackDecoder},
      {test::WriteFile("row.dsf", MakeDsf({2, 2822400, std::vector<uint8_t>(100'000, 0xAA)})),
       "SuperCDSplitter", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    PlaybackGraphBuilder builder;
    ASSERT_EQ(builder.BuildForDecoding(CreateMediaSourceFromPath(base::UTF8ToWide(c.path)).get(),
                                       zenmo::Make<AsyncPCMCollector>().get()),
              S_OK);
    EXPECT_EQ(NameOf(builder.Find<IBaseFilter>(kMediaSplitter).get()), c.splitter);
    EXPECT_EQ(NameOf(builder.Find<IBaseFilter>(kDecoder).get()), c.decoder);
  }
}

}  // namespace
}  // namespace playcore
