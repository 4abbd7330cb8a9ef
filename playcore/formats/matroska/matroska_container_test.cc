/*
 * Builds small Matroska files in memory and runs the container on them: what opens, which tracks
 * are played, where a seek lands and how reading goes on behind damage. Opened makes the calls in
 * the order the container needs and stops at the first one that refuses. Its Read turns packets
 * into short text, so that a case can state what it expects in one string. The last test counts
 * the reads of the stream instead.
 */
#include "playcore/formats/matroska/matroska_container.h"

#include <gtest/gtest.h>

#include <random>

#include "playcore/formats/testing/counting_stream.h"
#include "playcore/formats/testing/matroska_files.h"
#include "playcore/sources/memory_stream.h"

namespace playcore {
namespace {

using namespace test;

constexpr int64_t kMillisecond = 10'000;

const std::string kVorbisTrack = TrackEntry(1, 2, "A_VORBIS");

struct Opened {
  explicit Opened(const MatroskaFile& file) : Opened(file.Bytes()) {}
  explicit Opened(std::string data) : bytes(std::move(data)) {
    open = container.Open();
    playable = open && container.GetTracks(tracks);
    if (playable) container.Prepare();
  }

  // "2@40" is a frame of track 2 at 40 ms.
  std::string Read(int count) {
    // The count is of calls, not of packets. A call at the end of the file adds nothing, so a test
    // may ask for more than there is and see that nothing else comes.
    std::string all;
    for (; count > 0; --count) {
      PacketList packets;
      EXPECT_TRUE(container.ReadNext(packets));
      for (const auto& packet : packets) {
        if (!all.empty()) all += ' ';
        all += std::to_string(packet->stream_number) + '@' +
               std::to_string(packet->start / kMillisecond);
      }
    }
    return all;
  }

  // The order matters: members are made from top to bottom, the stream from these bytes and the
  // container from the stream.
  const std::string bytes;
  scoped_refptr<MemoryStream> stream = zenmo::Make<MemoryStream>(bytes.data(), bytes.size());
  MatroskaContainer container{stream.get()};
  std::vector<scoped_refptr<Track>> tracks;
  bool open = false;
  bool playable = false;
};

TEST(MatroskaContainer, OpensWhatItCanSeekIn) {
  const std::vector<Cluster> clusters = {{0, Block(1, 0, "a")}};
  const std::string scale = Element(kTimecodeScale, 1'000'000);
  // The bits of the float 1000. With the scale above it makes one second.
  const std::string duration = Element(kDuration, BigEndian(0x447A0000, 4));  // 1000 ms
  const MatroskaFile good{.tracks = kVorbisTrack, .clusters = clusters};
  // 40 and 41 bytes in front lie on both sides of the longest preface. The two cases with only
  // half of the info show that neither a scale nor a duration is enough alone.
  const struct {
    const char* what;
    std::string file;
    bool opens;
  } cases[] = {
      {"a good one", good.Bytes(), true},
      {"something in front", std::string(40, 'x') + good.Bytes(), true},
      {"too much in front", std::string(41, 'x') + good.Bytes(), false},
      {"another type",
       MatroskaFile{.tracks = kVorbisTrack, .clusters = clusters, .type = "webm"}.Bytes(), false},
      {"no cues",
       MatroskaFile{.tracks = kVorbisTrack, .clusters = clusters, .has_cues = false}.Bytes(),
       false},
      {"no clusters", MatroskaFile{.tracks = kVorbisTrack, .clusters = {}}.Bytes(), false},
      {"no time scale",
       MatroskaFile{.tracks = kVorbisTrack, .clusters = clusters, .info = duration}.Bytes(), false},
      {"no duration",
       MatroskaFile{.tracks = kVorbisTrack, .clusters = clusters, .info = scale}.Bytes(), false},
      {"a short duration",
       MatroskaFile{.tracks = kVorbisTrack, .clusters = clusters, .info = duration + scale}.Bytes(),
       true},
      {"nothing", "", false},
  };
  for (const auto& c : cases) EXPECT_EQ(Opened(c.file).open, c.opens) << c.what;
}

TEST(MatroskaContainer, PlaysTheTracksOfTheDefault) {
  // Switches off the A_AAC track below, which would otherwise make the whole file refused, as it
  // does in a later case.
  const std::string other = Element(kFlagDefault, uint64_t{0});
  const struct {
    const char* what;
    std::string tracks;
    std::vector<int> played;  // none: another splitter may know better
  } cases[] = {
      {"sound and pictures", H264TrackEntry(1) + TrackEntry(2, 2, "A_FLAC"), {1, 2}},
      {"behind what isn't played",
       TrackEntry(1, 17, "S_TEXT/UTF8") + TrackEntry(2, 2, "A_AAC", other) +
           TrackEntry(3, 2, "A_VORBIS"),
       {3}},
      {"sound that nobody decodes", TrackEntry(1, 2, "A_VORBIS") + TrackEntry(2, 2, "A_AAC"), {}},
      {"sound that was packed once more",
       TrackEntry(1, 2, "A_VORBIS", Element(kContentEncodings, "x")),
       {}},
      {"pictures that nobody decodes",
       TrackEntry(1, 2, "A_VORBIS") + TrackEntry(2, 1, "V_VP9"),
       {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Many blocks to skip in a row.
    std::string blocks;
    // No entry declares track 9, so ReadBlock has to pass all of these within one call. One nested
    // call for each could use up the stack.
    for (int i = 0; i < 100'000; ++i) blocks += Block(9, 0, "x");
    for (int track : {1, 2, 3}) blocks += Block(track, 40, "a");
    Opened file(MatroskaFile{.tracks = c.tracks, .clusters = {{0, blocks}}});
    ASSERT_EQ(file.playable, !c.played.empty());
    std::string expected;
    for (int track : c.played) {
      expected += (expected.empty() ? "" : " ") + std::to_string(track) + "@40";
    }
    if (file.playable) {
      // At most two blocks belong to played tracks, so four calls would also show one too many.
      EXPECT_EQ(file.Read(4), expected);
    }
  }
}

TEST(MatroskaContainer, SeeksToTheLastKeyFrameUpToTheTarget) {
  const std::string video = H264TrackEntry(1);
  const std::string audio = TrackEntry(2, 2, "A_VORBIS");
  // Flags without 0x80, the bit of a key frame.
  constexpr int kNoKey = 0;
  // The reference makes this picture at 1800 no key frame, so a seek to 2100 has to pass it and
  // land on 1600.
  const std::string group =
      Element(kBlockGroup, Element(kBlock, BlockData(1, 800, "p")) + Element(kReferenceBlock, 40));
  const std::vector<Cluster> clusters = {
      {0, Block(1, 3, "i") + Block(2, 3, "a") + Block(1, 500, "p", kNoKey) + Block(2, 500, "a")},
      {1000, Block(2, 0, "a") + Block(1, 200, "i") + Block(2, 200, "a") + Block(1, 600, "i") +
                 Block(2, 600, "a") + group},
      {2000, Block(1, 0, "p", kNoKey) + Block(2, 0, "a")},
  };
  // The first entry of `read` is also the time that the seek has to report. At 1100 the cluster
  // from 1000 has no picture early enough, as its first is at 1200, so the seek goes back to the
  // first cluster. With the sound as track 1 the pictures of track 2 still lead, and their block
  // at 2000 is a key frame.
  const struct {
    const char* what;
    std::string tracks;
    int target;
    std::string read;
  } cases[] = {
      {"the first block starts late", video + audio, 0, "1@3 2@3 1@500"},
      {"to a key frame", video + audio, 1200, "1@1200 2@1200 1@1600"},
      {"between key frames", video + audio, 1700, "1@1600 2@1600 1@1800"},
      {"in a cluster without one", video + audio, 2100, "1@1600 2@1600 1@1800"},
      {"before the first one of a cluster", video + audio, 1100, "1@3 2@3 1@500"},
      {"behind the end", video + audio, 99'999, "1@1600 2@1600 1@1800"},
      {"the sound is the first track", TrackEntry(1, 2, "A_VORBIS") + H264TrackEntry(2), 2100,
       "2@2000"},
      {"sound alone", audio, 1300, "2@1200 2@1600 2@2000"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Opened file(MatroskaFile{.tracks = c.tracks, .clusters = clusters});
    ASSERT_TRUE(file.playable);
    int64_t actual = -1;
    ASSERT_TRUE(file.container.Seek(c.target * kMillisecond, &actual));
    EXPECT_EQ(file.Read(3), c.read);
    // Skips the track number and the "@"; the conversion stops at the space, so "1@1600 2@1600"
    // gives 1600.
    EXPECT_EQ(actual / kMillisecond, std::stoi(c.read.substr(2)));
  }
}

TEST(MatroskaContainer, GoesOnBehindDamage) {
  MatroskaFile file{
      .tracks = kVorbisTrack,
      .clusters = {{0, Block(1, 0, "a") + Block(1, 20, "b")}, {40, Block(1, 0, "c")}}};
  std::string bytes = file.Bytes();
  // No id can begin with a 0 byte, so the second block can't be read, and the jump goes to the
  // cluster at 40.
  bytes.replace(bytes.find(Block(1, 20, "b")), 2, std::string(2, 0));
  Opened opened(bytes);
  ASSERT_TRUE(opened.playable);
  EXPECT_EQ(opened.Read(3), "1@0 1@40");
}

// For the sanitizers: whatever a file holds, reading it comes to an end.
TEST(MatroskaContainer, ComesThroughFilesOfAnyKind) {
  // The lacing of three frames: a 2 for the number less one, then two sizes of 1. The flags 0x82
  // below mean a key frame with sizes in runs of 255, so "abc" becomes "a", "b" and "c".
  const std::string sizes("\2\1\1", 3);
  const std::string good =
      MatroskaFile{.tracks = H264TrackEntry(1) + TrackEntry(2, 2, "A_VORBIS"),
                   .clusters = {{0, Block(1, 0, "i") + Block(2, 0, sizes + "abc", 0x82)},
                                {40, Block(1, 0, "i") + Block(2, 0, "a")}}}
          .Bytes();
  // A fixed seed, so that a failure comes back with the same files.
  std::mt19937 random(1);
  for (int i = 0; i < 2000; ++i) {
    // Every third file is cut at a random length, and up to four bytes of each are overwritten.
    // Some stay whole, such as the one for i = 5.
    std::string bytes = good.substr(0, i % 3 ? good.size() : random() % good.size());
    for (int damages = i % 5; damages > 0 && !bytes.empty(); --damages) {
      bytes[random() % bytes.size()] = static_cast<char>(random());
    }
    Opened file(std::move(bytes));
    if (!file.playable) continue;
    file.Read(20);
    // Seeks after reading, so that it starts from wherever the damage has left the container.
    file.container.Seek(random() % 100 * kMillisecond, nullptr);
    file.Read(20);
  }
}

TEST(MatroskaContainer, TakesNoMoreTracksThanAnyoneNeeds) {
  MatroskaFile file{.tracks = "", .clusters = {{0, Block(1, 0, "x")}}};
  for (int number = 1; number <= 3000; ++number) file.tracks += H264TrackEntry(number);
  EXPECT_EQ(Opened(file).tracks.size(), 64u);
}

TEST(MatroskaContainer, ASeekReadsEachClusterOnce) {
  // Only the first cluster has a block.
  MatroskaFile file{.tracks = H264TrackEntry(1), .clusters = {{0, Block(1, 0, "x")}}};
  // The target lies behind all the clusters, so the seek has to go back through the empty ones to
  // the first. If each search ran on to the end of the file, that would be 1 + 2 + ... + 999,
  // about 500'000 clusters, far above the limit below.
  for (int time = 1; time < 1000; ++time) file.clusters.push_back({time, ""});
  const std::string bytes = file.Bytes();
  const auto stream = zenmo::Make<CountingStream>(bytes.data(), bytes.size());
  MatroskaContainer container(stream.get());
  std::vector<scoped_refptr<Track>> tracks;
  ASSERT_TRUE(container.Open() && container.GetTracks(tracks) && container.Prepare());
  EXPECT_TRUE(container.Seek(2000 * kMillisecond, nullptr));
  EXPECT_LT(stream->reads, 10'000);
}

}  // namespace
}  // namespace playcore
