// SACDs and their images as a host sees and hears them.
#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <span>

#include "platform/cdrom/testing/test_discs.h"
#include "platform/graph/media_time.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/formats/dsd/testing/dst_encoder.h"
#include "playcore/formats/dsd/testing/sacd_image.h"
#include "playcore/include/cd_track_info.h"
#include "tests/playcore/sound_files.h"

namespace {

using namespace playcore;
using namespace test;
using Frames = SacdImage::Frames;

// A tone of 750 Hz fills each frame with whole waves, so that few frames make long tracks.
DsdSound ToneOf(int frames, double level, int channels) {
  // A frame is a 75th of a second, 37,632 one-bit samples per channel, and holds exactly ten waves
  // of 750 Hz.
  return Modulate(Tone(750, level), 2822400 / 75 * frames, channels);
}

// Three plain stereo tracks, and two compressed ones of six channels.
SacdImage Album(const Frames& first_track) {
  const Frames stereo = CutIntoFrames(ToneOf(3, 0.3, 2));
  const Frames tone = EncodeDst(ToneOf(1, 0.5, 6));
  // Each area has its own character set for its track titles, apart from the one for album and
  // artist. The first title is Shift JIS and the names are Latin-1, so reading them with the wrong
  // set garbles the text that the list test expects.
  return {.areas = {{.character_set = 3,
                     .tracks = {{first_track, "\x89\xB9\x8A\x79"},
                                {stereo, "Long", {{3, 25, 40}}},
                                {stereo, ""}}},
                    {.channels = 6,
                     .dst = true,
                     .character_set = 1,
                     .tracks = {{tone, "Around"}, {Frames(150, tone[0]), "Last"}}}},
          .album = "F\xEAte",
          .artist = "M\xFCller",
          .character_set = 2};
}
// One frame repeated 150 times makes a first track of two seconds. That works because the tone
// fits whole waves into the frame.
SacdImage Album() { return Album(Frames(150, CutIntoFrames(ToneOf(1, 0.5, 2))[0])); }

// Album and artist are checked at each call, the rest is collected to be compared as a whole.
struct TrackList : zenmo::Implements<ICDTrackInfoSink> {
  void OnTrack(int32_t index, int64_t duration, const wchar_t* title, const wchar_t* album,
               const wchar_t* artist) override {
    tracks.push_back({index, duration, title});
    EXPECT_STREQ(album, L"F\u00EAte");
    EXPECT_STREQ(artist, L"M\u00FCller");
  }
  std::vector<std::tuple<int, int64_t, std::wstring>> tracks;
};

TEST(Sacd, ImagesAndDrivesListTheSameTracks) {
  const SacdImage album = Album();
  const std::string image = WriteFile("album.iso", album.Write());
  SetDrives("E=" + image);
  for (const std::string& path : {image, WriteFile("raw.DAT", album.Write(2064)),
                                  std::string("E:\\"), std::string("E:\\MASTER1.TOC")}) {
    SCOPED_TRACE(path);
    const auto list = zenmo::Make<TrackList>();
    EXPECT_TRUE(PlayCore().Get<decltype(GetCDTrackInfo)>("GetCDTrackInfo")(
        base::UTF8ToWide(path).c_str(), list.get()));
    // Numbers run on from the stereo area into the one of six channels. Durations are in units of
    // 100 nanoseconds: 3 frames of a 75th give 400,000. The second track counts by the time
    // written for it, 3 minutes, 25 seconds and 40 frames, or 205.5333 seconds, though it has only
    // three frames of sound.
    const decltype(list->tracks) expected = {{0, 20'000'000, L"\u97F3\u697D"},
                                             {1, 2'055'333'333, L"Long"},
                                             {2, 400'000, L""},
                                             {3, 133'333, L"Around"},
                                             {4, 20'000'000, L"Last"}};
    EXPECT_EQ(list->tracks, expected);
  }
}

TEST(Sacd, TheFirstTrackDecodesAsTheSameFramesInAFile) {
  const DsdSound sound = Modulate(Tone(1000, 0.5), 2 * 2822400);
  const std::optional<Sound> file =
      Decode(WriteFile("same.dff", MakeDsdiff({DsdiffProperties(2, 2822400), DsdiffSound(sound)})));
  ASSERT_TRUE(file);
  const SacdImage album = Album(CutIntoFrames(sound));
  const std::string image = WriteFile("album.iso", album.Write());
  SetDrives("E=" + image);
  for (const std::string& path :
       {image, WriteFile("raw.iso", album.Write(2064)), std::string("E:\\")}) {
    SCOPED_TRACE(path);
    const std::optional<Sound> track = Decode(path);
    ASSERT_TRUE(track);
    EXPECT_EQ(track->info.duration, 2 * kUnitsPerSecond);
    // Three frames fewer than the 88,200 of two seconds, each of two floats. The file's sound must
    // have the same length, as the next line compares them whole.
    EXPECT_EQ(track->pcm.size(), 88'197 * 2 * sizeof(float));
    EXPECT_TRUE(track->pcm == file->pcm);
  }
}

// Compressed sound is noise, in which the splitters that are tried before might find theirs.
TEST(Sacd, NoOtherSplitterTakesAnImage) {
  std::mt19937 random;
  Frames noise(1000, std::vector<uint8_t>(9408));
  // The reference matters: a copy of the generator would start over for each frame and fill them
  // all alike.
  for (auto& frame : noise) std::ranges::generate(frame, std::ref(random));
  SacdImage album = Album(CutIntoFrames(ToneOf(3, 0.3, 2)));
  album.areas[0].tracks[1].frames = noise;
  const std::optional<Sound> track = Decode(WriteFile("noise.iso", album.Write()));
  ASSERT_TRUE(track);
  // The three frames of the first track, so the noise behind it was neither taken for a file of
  // its own nor added to the track.
  EXPECT_EQ(track->info.duration, 400'000);
}

TEST(Sacd, AnImageCutInHalfDecodesUpToTheCut) {
  const std::string image = SacdImage{.areas = {Album().areas[0]}}.Write();
  const std::optional<Sound> track =
      Decode(WriteFile("half.iso", image.substr(0, image.size() / 2)));
  ASSERT_TRUE(track);
  // A stereo frame has 8 bytes as floats, and 588 of them make a 75th of a second. So this counts
  // whole disc frames: some must come, but far fewer than the track's 150.
  EXPECT_THAT(track->pcm.size() / 8 / 588, testing::AllOf(testing::Gt(5), testing::Lt(20)));
}

// Chooses a track by its index in the list. The zeros passed on set no limits, as the test below
// still expects the full duration.
class DiscTrack : public Excerpt {
 public:
  explicit DiscTrack(int index) : Excerpt(0, 0), index_(index) {}
  int GetDiscTrackIndex() override { return index_; }

 private:
  const int index_;
};

TEST(Sacd, PlaysACompressedTrackOfSixChannelsAndSeeksInIt) {
  const std::wstring path = base::UTF8ToWide(WriteFile("album.iso", Album().Write()));
  Sink sink;
  auto player = CreatePlayer(&sink);
  Ear ear;
  ASSERT_TRUE(
      player->OpenDisc(path.c_str(), reinterpret_cast<void*>(1), zenmo::Make<DiscTrack>(4).get()));
  // The play info is asked for only after this message, when the track is open.
  ASSERT_TRUE(sink.WaitFor("opened 1", 60));
  PlayInfo info{};
  player->GetPlayInfo(&info);
  EXPECT_EQ(info.channels, 6);
  EXPECT_EQ(info.duration, 2 * kUnitsPerSecond);
  player->Seek(kUnitsPerSecond);
  player->Play();
  ASSERT_TRUE(sink.WaitFor("ended 1", 60));

  // The second that was left. The device has a word for each sample, and plays zeros where a
  // fade begins and while a busy machine lets it wait.
  std::vector<uint32_t> heard = ear.Heard();
  std::erase(heard, 0);
  // Six words make a frame, so this is in seconds. The upper limit shows that the seek worked,
  // since the whole track would give nearly two; the lower one is loose because of the zeros taken
  // out.
  EXPECT_THAT(heard.size() / 6 / 44100.0, testing::AllOf(testing::Gt(0.3), testing::Lt(1.05)));
  const std::string floats = DecodeByFfmpeg(HeardFile(), "f32le");
  const std::span samples(reinterpret_cast<const float*>(floats.data()), floats.size() / 4);
  // Taking the maximum of an empty range is undefined, so the test has to stop before it.
  ASSERT_FALSE(samples.empty());
  // The tone has a level of 0.5. Near silence falls below these limits, and frames decoded to
  // noise would likely exceed them.
  EXPECT_THAT(std::ranges::max(samples), testing::AllOf(testing::Gt(0.01), testing::Lt(0.6)));
}

}  // namespace
