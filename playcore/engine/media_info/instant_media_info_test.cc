/*
 * Checks the media info call from two sides: GetInstantMediaInfo on real MP3, wave and M4A data,
 * and ProbeMediaInfo on a made-up container. Info makes the call once, in its constructor, and
 * keeps the answers for a test to compare. FakeContainer decides how many tracks there are and
 * whether they tell a format, which real files can't vary so freely.
 */
#include "playcore/include/instant_media_info.h"

#include <gtest/gtest.h>

#include "common/unknown.h"
#include "playcore/engine/media_info/instant_media_info.h"
#include "playcore/formats/splitter/audio_track.h"
#include "playcore/formats/testing/mpeg_frames.h"
#include "playcore/formats/testing/wave_files.h"
#include "playcore/sources/memory_stream.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

class CodecName : public zenmo::Unknown, public ICodecNameSink {
 public:
  HRESULT QueryInterface(REFIID iid, void** out) override { return OuterQueryInterface(iid, out); }
  ULONG AddRef() override { return OuterAddRef(); }
  ULONG Release() override { return OuterRelease(); }
  void Reserved3(const wchar_t*) override {}
  void OnCodecName(const wchar_t* name) override { text = name; }

  // Not empty, so that a name that wasn't told differs from an empty one.
  std::wstring text = L"-";
};

// The defaults are in place before the constructor's body runs, so a -1 that is left marks a
// target the call didn't write.
struct Info {
  explicit Info(const std::string& bytes) {
    auto stream = zenmo::Make<MemoryStream>(bytes.data(), bytes.size());
    auto name = zenmo::Make<CodecName>();
    known = GetInstantMediaInfo(stream.get(), &duration, &bit_rate, name.get(), &tracks, &rate,
                                &channels, &bits, &offset, &size);
    codec = name->text;
  }

  bool known;
  int64_t duration = -1;
  int bit_rate = -1, tracks = -1, rate = -1, channels = -1, bits = -1, offset = -1, size = -1;
  std::wstring codec;
};

TEST(GetInstantMediaInfo, KnowsMp3) {
  const std::string file =
      test::ReadFile(test::MakeMedia("s.mp3", "-f lavfi -i sine=440:r=44100 -t 3 -ac 2 -b:a 128k"));
  const Info info(file);
  ASSERT_TRUE(info.known);
  // 116 frames of 1152 samples at 44100 Hz last 3.030204 s; 48,483 bytes in that time make 127,999
  // bits per second, just short of the nominal 128,000.
  EXPECT_EQ(info.duration, 30'302'040);
  EXPECT_EQ(info.bit_rate, 127'999);
  EXPECT_EQ(info.rate, 44100);
  EXPECT_EQ(info.channels, 2);
  EXPECT_EQ(info.bits, 16);
  EXPECT_EQ(info.tracks, 1);
  // The 45 bytes that are cut off below, and then one frame of 417 bytes: 144 * 128000 / 44100,
  // rounded down.
  EXPECT_EQ(info.offset, 462);
  EXPECT_EQ(info.size, 48'483);
  EXPECT_EQ(info.codec, L"mp3");

  // What doesn't begin like MP3 is found in the second pass.
  const Info loose("some text" + file.substr(45));
  ASSERT_TRUE(loose.known);
  // Nine characters replace 45 bytes, so the same data now begins at 426.
  EXPECT_EQ(loose.offset, 9 + 417);
}

TEST(GetInstantMediaInfo, KnowsWave) {
  // One second is 44100 * 2 * 3 = 264,600 bytes; three of them give the duration, and eight bits
  // per byte the bit rate.
  const Info info(test::Riff(test::Chunk("fmt ", test::BytesOf(test::PcmFormat(2, 44100, 24))) +
                             test::Chunk("data", std::string(264600 * 3, 0))));
  ASSERT_TRUE(info.known);
  EXPECT_EQ(info.duration, 30'000'000);
  EXPECT_EQ(info.bit_rate, 2'116'800);
  EXPECT_EQ(info.bits, 24);
  EXPECT_EQ(info.codec, L"wav");
}

TEST(GetInstantMediaInfo, KnowsM4a) {
  const Info info(
      test::ReadFile(test::MakeMedia("s.m4a", "-f lavfi -i sine=440:r=44100 -t 6 -ac 2 -c:a aac")));
  ASSERT_TRUE(info.known);
  EXPECT_EQ(info.duration, 60'000'000);
  EXPECT_EQ(info.codec, L"aac");
  EXPECT_EQ(info.rate, 44100);
  EXPECT_EQ(info.channels, 2);
  EXPECT_EQ(info.tracks, 1);
}

TEST(GetInstantMediaInfo, RefusesTheRest) {
  EXPECT_FALSE(GetInstantMediaInfo(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                   nullptr, nullptr, nullptr));
  // A refusal leaves the targets as they were.
  const Info info("no music at all");
  EXPECT_FALSE(info.known);
  EXPECT_EQ(info.duration, -1);
  EXPECT_EQ(info.codec, L"-");
}

// A container whose tracks the test chooses.
class FakeContainer : public MediaContainer {
 public:
  FakeContainer(ISourceStream* stream, int tracks, bool typed)
      : MediaContainer(stream), tracks_(tracks), typed_(typed) {
    // Differs from the 100 * 8 = 800 of a track, so the result tells which of the two was asked.
    bitRate = 1000;
  }
  bool Open() override { return true; }
  bool GetTracks(std::vector<scoped_refptr<Track>>& tracks) override {
    for (int i = 1; i <= tracks_; ++i) {
      auto* track = new AudioTrack(i);
      track->average_bytes_per_second = 100;
      if (typed_) track->BuildMediaType();
      tracks.push_back(track);
    }
    return true;
  }
  bool Prepare() override { return true; }
  bool Seek(int64_t, int64_t*) override { return false; }
  bool ReadPacket(PacketList&) override { return false; }

 private:
  const int tracks_;
  const bool typed_;
};

// ContainerFactory is a plain function type that can't carry captures, so the choices are template
// arguments.
template <int tracks, bool typed>
std::unique_ptr<MediaContainer> Make(ISourceStream* stream) {
  return std::make_unique<FakeContainer>(stream, tracks, typed);
}

// The track's 800 counts when there are several and the first has a type; otherwise the
// container's 1000 stands. Without tracks the probe still succeeds, but writes neither target.
TEST(ProbeMediaInfo, TellsTheBitRateOfTheFirstOfSeveralTracks) {
  const struct {
    ContainerFactory* container;
    int bit_rate;
    int bits;
  } cases[] = {
      {Make<0, true>, -1, -1},  {Make<1, true>, 1000, 16},  {Make<1, false>, 1000, -1},
      {Make<2, true>, 800, 16}, {Make<2, false>, 1000, -1},
  };
  auto stream = zenmo::Make<MemoryStream>("", 0);
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    int bit_rate = -1, bits = -1;
    ContainerFactory* const containers[] = {c.container};
    EXPECT_TRUE(ProbeMediaInfo(stream.get(), true, containers,
                               {.bit_rate = &bit_rate, .bits_per_sample = &bits}));
    EXPECT_EQ(bit_rate, c.bit_rate);
    EXPECT_EQ(bits, c.bits);
  }
}

}  // namespace
}  // namespace playcore
