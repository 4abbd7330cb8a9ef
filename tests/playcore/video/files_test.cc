// Videos of all kinds of files. The presenter shows them, which leaves out no picture.
#include <algorithm>
#include <random>

#include "platform/graph/media_time.h"
#include "tests/playcore/video/video_host.h"

namespace {

using namespace test;

// Plays clips whose pictures carry their own numbers and compares the numbers seen in the window
// with those expected, at 25 pictures a second. A Container describes one way to pack such a clip,
// and its Make builds it; the EachContainer tests run for each of them. The VideoFiles tests take
// single cases: a missing stream or window, unusual codecs and pixel formats, a change of size,
// and damaged bytes. WatchNumbers has to come before the playing whose pictures are to be counted.
constexpr char kVorbis[] = "-c:a libvorbis -cues_to_front 1 -default_mode infer ";

struct Container {
  const char* name;
  const char* file;
  std::string options;
  bool remuxed = false;
  // Picture 50 begins at 2,000 ms and lasts 40, so its middle is 2,020 where the times start at 0.
  // The other rows are later by the shift that their packing gives the pictures.
  int64_t middle = 0;  // of picture 50, in milliseconds

  std::string Make(double sound_seconds, double seconds = 4) const {
    const std::string path = MakeNumberedClip(file, seconds, sound_seconds, options);
    return remuxed ? Remux(path) : path;
  }
};
void PrintTo(const Container& container, std::ostream* out) { *out << container.name; }

class EachContainer : public VideoHost, public testing::WithParamInterface<Container> {};

// Four seconds give pictures 0 to 99, with sound for the first two only. A position beyond 3 s
// shows that the clock goes on without sound.
TEST_P(EachContainer, ShowsAllPicturesThoughTheSoundEndsEarly) {
  WatchNumbers();
  ASSERT_TRUE(Open(GetParam().Make(2)));
  ASSERT_TRUE(PlayToEnd());
  EXPECT_EQ(numbers(), Sequence(0, 99));
  EXPECT_GT(std::ranges::max(sink_.positions()), 3 * kUnitsPerSecond);
}

TEST_P(EachContainer, SeeksBetweenKeyFramesAndBehindTheSound) {
  const std::string clip = GetParam().Make(2.5);
  // Picture 75 begins at 3 s, behind the sound's end at 2.5 s; picture 50 still has sound.
  for (const int first : {50, 75}) {
    ASSERT_TRUE(Open(clip));
    // Aiming at the middle of a picture keeps rounding from hitting its neighbour. For picture 75
    // and a middle of 2,020 this is 3,020 ms, or 30,200,000 units of 100 ns.
    player_->Seek((GetParam().middle + (first - 50) * 40) * 10'000);
    WatchNumbers();
    ASSERT_TRUE(PlayToEnd());
    // Pictures that are decoded only to get from the key frame to the target must not be shown;
    // they would stand before first.
    EXPECT_EQ(numbers(), Sequence(first, 99));
  }
}

TEST_P(EachContainer, ShowsTheCoverOfASongAtOnceAndKeepsIt) {
  const std::string song = GetParam().Make(60, 0.04);
  double seconds = 1;
  // The best of up to five attempts counts, so that a busy machine doesn't fail the test. The loop
  // ends at the first one within half a second.
  for (int attempt = 0; attempt < 5 && seconds > 0.5; ++attempt) {
    ASSERT_TRUE(Open(song));
    // Wipes the cover of the attempt before, which would otherwise be taken for the new one.
    FillWindow(window(), 0);
    const double start = Now();
    player_->Play();
    ASSERT_TRUE(WaitForNumber(0));
    seconds = std::min(seconds, Now() - start);
  }
  printf("after %.0f ms\n", seconds * 1e3);
  EXPECT_LE(seconds, 0.5);
  // The picture lasts 0.04 s, so both checks, past 1 s and past 31 s, come long after its time.
  // The second also shows that a seek doesn't clear it.
  for (const int64_t position : {0, 30}) {
    if (position > 0) player_->Seek(position * kUnitsPerSecond);
    EXPECT_TRUE(ServeMessagesUntil([&] {
      return !sink_.positions().empty() &&
             sink_.positions().back() > (position + 1) * kUnitsPerSecond;
    }));
    EXPECT_EQ(NumberOf(ReadPicture(window())), 0) << position;
  }
}

TEST_P(EachContainer, TellsOfWidePixels) {
  Container wide = GetParam();
  wide.options += " -aspect 2:1";
  ASSERT_TRUE(Open(wide.Make(0.5)));
  std::atomic<bool> fitted{false};
  window_.WatchPicture([&](const Picture& shown) {
    // At 2:1 a picture 160 wide is 80 high, which leaves 20 rows above it.
    if (LitArea(shown) == RECT{0, 20, 160, 100}) fitted = true;
  });
  player_->Play();
  EXPECT_TRUE(ServeMessagesUntil([&] { return fitted.load(); }));
  // The watcher refers to the local flag, so it has to go before the flag does.
  window_.WatchPicture(nullptr);
}

INSTANTIATE_TEST_SUITE_P(
    Video, EachContainer,
    testing::Values(Container{"Mp4", "count.mp4", "", false, 2020},
                    Container{"FragmentedMp4", "count.mp4", "-movflags frag_keyframe+empty_moov",
                              false, 2100},
                    Container{"Matroska", "count.mkv", "-c:a aac", false, 2040},
                    Container{"Mkvmerge", "count.mp4", "", true, 2040},
                    Container{"Vorbis", "count.mkv", kVorbis, false, 2020},
                    Container{"VorbisFirst", "count.mkv",
                              kVorbis + std::string("-map 1:a -map 0:v"), false, 2020}),
    testing::PrintToStringParamName());

using VideoFiles = VideoHost;

TEST_F(VideoFiles, MatroskaWithoutSoundPlays) {
  WatchNumbers();
  ASSERT_TRUE(Open(MakeNumberedClip("count.mkv", 1, 0)));
  ASSERT_TRUE(PlayToEnd());
  EXPECT_EQ(numbers(), Sequence(0, 24));
}

TEST_F(VideoFiles, WithoutAWindowOnlyTheCodecPacksSoundPlays) {
  provider_.window = nullptr;
  const std::string mp4 = MakeNumberedClip("count.mp4", 1, 1);
  ASSERT_TRUE(Open(Remux(mp4)));
  EXPECT_TRUE(PlayToEnd());
  // Neither the plain MP4 nor the clip without sound can play here, though the remuxed copy of the
  // same MP4 does.
  for (const std::string& path : {mp4, MakeNumberedClip("silent.mkv", 1, 0)}) {
    player_->OpenStream(OpenFile(path).get(), nullptr, nullptr);
    ASSERT_TRUE(WaitFor("error"));
    EXPECT_EQ(sink_.last_error(), static_cast<uint32_t>(E_UNEXPECTED));
  }
}

TEST_F(VideoFiles, PicturesThatCannotBeShownCostNoSound) {
  for (const char* options : {"-c:v mpeg4", "-vf scale=8200:16"}) {
    ASSERT_TRUE(Open(MakeNumberedClip("other.mkv", 0.3, 0.3, options))) << options;
    EXPECT_FALSE(Uses(kPresenter));
    EXPECT_TRUE(PlayToEnd());
  }
}

TEST_F(VideoFiles, OddSizesAndOtherPixelFormatsShow) {
  const std::string cases[] = {"-vf scale=641:481,setsar=1 -pix_fmt yuv444p",
                               "-pix_fmt yuv420p10le", "-pix_fmt yuvj422p"};
  for (const std::string& options : cases) {
    const std::string clip = MakeNumberedClip("odd.mp4", 0.4, 0, options);
    for (const Output& output : {kPresenter, kVmr7, kVideoRenderer}) {
      SCOPED_TRACE(options + output.name);
      Prefer(output);
      ASSERT_TRUE(Open(clip));
      FillWindow(window(), 0);
      WatchNumbers();
      ASSERT_TRUE(PlayToEnd());
      ASSERT_FALSE(numbers().empty());
      // Numbers may be missing, but each must be one of the ten in 0.4 s, in rising order and seen
      // once.
      EXPECT_TRUE(std::ranges::includes(Sequence(0, 9), numbers()));
    }
  }
}

TEST_F(VideoFiles, AStreamMayChangeItsSize) {
  const std::string small = ReadFile(MakeNumberedClip("small.h264", 0.4, 0, "-bf 0"));
  const std::string large = ReadFile(MakeNumberedClip("large.h264", 0.4, 0, "-bf 0 -s 640x360"));
  // Raw H.264 streams can be joined end to end, each with its own size at its start.
  const std::string both = WriteFile("both.h264", small + large + small);
  WatchNumbers();
  ASSERT_TRUE(Open(MakeMedia("both.mp4", "-r 25 -i " + both + " -c copy")));
  ASSERT_TRUE(PlayToEnd());
  // The numbers begin again at 0 in each part, so only their count is checked: three times ten.
  EXPECT_EQ(numbers().size(), 30u);
}

TEST_F(VideoFiles, DamagedClipsPlayOrFail) {
  // The seed is fixed, so each run damages the same bytes.
  std::mt19937 random(7);
  for (const char* name : {"short.mp4", "short.mkv"}) {
    const std::string whole = ReadFile(MakeMedia(
        name,
        "-f lavfi -i testsrc2=s=128x96:d=0.4 -c:v libx264 -pix_fmt yuv420p -movflags faststart"));
    for (int round = 0; round < 8; ++round) {
      // The tables and times at the front stay: a wrong one may last for hours.
      std::string bytes = whole;
      const size_t half = bytes.size() / 2;
      // Rounds 0 and 4 also cut the file off somewhere in its second half.
      if (round % 4 == 0) bytes.resize(half + random() % half);
      for (int i = 0; i < round * 3; ++i) bytes[half + random() % (bytes.size() - half)] ^= 0x55;
      // The counts run on through all rounds, so a result of this round shows only as a rise. Any
      // of the three will do; what fails is silence.
      const int before = Count("ended") + Count("error") + Count("unrecognized");
      Prefer(kOutputs[round]);
      player_->OpenStream(OpenFile(WriteFile("damaged", bytes)).get(), nullptr, nullptr);
      player_->Play();
      EXPECT_TRUE(ServeMessagesUntil([&] {
        return Count("ended") + Count("error") + Count("unrecognized") > before;
      })) << name
          << round;
    }
  }
}

}  // namespace
