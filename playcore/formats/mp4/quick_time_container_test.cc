/*
 * Runs QuickTimeContainer on freshly encoded files, whole or with bytes changed, and compares
 * tracks, packets and times with what the arguments ask for. Opened takes the bytes through Open
 * and GetTracks on construction, and its ReadAll plays to the end from wherever the container
 * stands. Boxes are damaged by finding their type in the bytes and counting on from there, so the
 * offsets include its four letters.
 */
#include "playcore/formats/mp4/quick_time_container.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "common/big_endian.h"
#include "platform/graph/media_time.h"
#include "playcore/formats/splitter/audio_track.h"
#include "playcore/formats/testing/counting_stream.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

const char kTone[] = "-f lavfi -i sine=440:r=44100:d=3 -ac 2 -c:a aac";
// Key pictures come every 10 of 25 a second, at 0, 0.4 and 0.8 s, and the sound goes on for two
// seconds after the last picture. The seek cases rely on both.
const char kLongSong[] =
    "-f lavfi -i testsrc2=s=64x48:r=25:d=1 -f lavfi -i sine=440:r=44100:d=3 "
    "-c:v libx264 -g 10 -c:a aac";

std::string Media(const std::string& name, const std::string& arguments) {
  return test::ReadFile(test::MakeMedia(name, arguments));
}

struct Opened {
  explicit Opened(std::string data) : bytes(std::move(data)) {
    open = container.Open();
    playable = open && container.GetTracks(tracks);
  }
  std::vector<scoped_refptr<MediaPacket>> ReadAll() {
    std::vector<scoped_refptr<MediaPacket>> all;
    // Without clear() the old packets would be collected again and the list never be found empty.
    for (PacketList packets; container.ReadNext(packets) && !packets.empty(); packets.clear()) {
      all.insert(all.end(), packets.begin(), packets.end());
    }
    return all;
  }

  // The members have to be built in this order: stream is made from bytes, and container from
  // stream.
  const std::string bytes;
  scoped_refptr<MemoryStream> stream = zenmo::Make<MemoryStream>(bytes.data(), bytes.size());
  QuickTimeContainer container{stream.get()};
  std::vector<scoped_refptr<Track>> tracks;
  bool open = false;
  bool playable = false;
};

TEST(QuickTimeContainer, DescribesTheSoundForItsDecoder) {
  constexpr size_t kEntry = -1;  // as the file describes it, with all that belongs to it
  const struct {
    const char* codec;
    const char* name;  // none: another splitter may know better
    // Tags, and sizes of the codec's data.
    std::vector<std::pair<DWORD, size_t>> types;
  } cases[] = {
      {"aac", "AAC", {{0xFF, 5}, {0x6134706D, kEntry}}},
      {"alac", "ALAC", {{0x6163, 24}}},
      {"ac3", "AC3", {{0x2000, kEntry}}},
      {"libmp3lame", "MP3", {{0x55, 0}, {0x6134706D, kEntry}}},
      {"mp2", "MPEG", {{0x50, 22}, {0x6134706D, kEntry}}},
      {"flac -strict -2", nullptr, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.codec);
    // The later -c:a overrides the one in kTone.
    Opened file(Media("codec.mp4", std::string(kTone) + " -c:a " + c.codec));
    ASSERT_TRUE(file.open);
    ASSERT_EQ(file.playable, c.name != nullptr);
    if (!file.playable) continue;
    EXPECT_EQ(file.container.GetFormatName(), c.name);
    std::vector<std::pair<DWORD, size_t>> types;
    for (const MediaType& type : file.tracks.at(0)->media_types) {
      const size_t size = type.format.size() - sizeof(WAVEFORMATEX);
      // An entry begins with its own size, so data whose first four bytes tell its length is taken
      // for one. Asking for more than 36 bytes first also keeps that read inside the format.
      const bool is_entry =
          size > 36 && zenmo::ReadBigEndian<uint32_t>(&type.format[sizeof(WAVEFORMATEX)]) == size;
      types.emplace_back(type.subtype.Data1, is_entry ? kEntry : size);
      EXPECT_EQ(type.Format<WAVEFORMATEX>()->nSamplesPerSec, 44100u);
      EXPECT_EQ(type.Format<WAVEFORMATEX>()->nChannels, 2);
    }
    EXPECT_EQ(types, c.types);
  }
}

TEST(QuickTimeContainer, RefusesWhatHasNoTables) {
  const std::string good = Media("good.m4a", kTone);
  std::string unnamed = good;
  // Another known type of the same length: the first look at the file still passes, and the search
  // for ftyp is what fails.
  unnamed.replace(unnamed.find("ftyp"), 4, "free");
  EXPECT_TRUE(Opened(good).playable);
  EXPECT_FALSE(Opened(unnamed).open);
  EXPECT_FALSE(Opened(good.substr(0, good.find("moov"))).open);
  EXPECT_FALSE(Opened(Media("fragments.mp4", std::string(kTone) + " -movflags empty_moov")).open);
  EXPECT_FALSE(Opened("no music at all").open);
}

TEST(QuickTimeContainer, PlaysWithoutAKnownDuration) {
  std::string bytes = Media("good.m4a", kTone);
  EXPECT_EQ(Opened(bytes).container.duration, 3 * kUnitsPerSecond);
  // The type, the version with its flags, two times and the unit take four bytes each, so the
  // duration stands at 20.
  bytes.replace(bytes.find("mvhd") + 20, 4, std::string(4, 0));
  Opened file(bytes);
  ASSERT_TRUE(file.playable);
  EXPECT_EQ(file.container.duration, INT64_MAX);
  ASSERT_TRUE(file.container.Seek(0, nullptr));
  // 132,300 samples of sound and the 1024 that the encoder puts in front fill 131 packets of 1024.
  EXPECT_EQ(file.ReadAll().size(), 131u);
}

TEST(QuickTimeContainer, PlaysASongThatIsLongerThanItsPicture) {
  Opened file(Media("long.mp4", kLongSong));
  ASSERT_TRUE(file.playable);
  ASSERT_EQ(file.tracks.size(), 2u);
  const MediaType& picture_type = file.tracks[0]->media_types.at(0);
  EXPECT_EQ(picture_type.Format<VIDEOINFOHEADER2>()->AvgTimePerFrame, kUnitsPerSecond / 25);
  EXPECT_EQ(picture_type.Format<VIDEOINFOHEADER2>()->dwPictAspectRatioX, 4u);
  EXPECT_EQ(picture_type.Format<MPEG2VIDEOINFO>()->dwFlags, 4u);
  std::vector<scoped_refptr<MediaPacket>> all = file.ReadAll();
  EXPECT_EQ(std::ranges::count(all, 1, &MediaPacket::stream_number), 25);
  EXPECT_EQ(std::ranges::count(all, 2, &MediaPacket::stream_number), 131);
  EXPECT_EQ(all.back()->stop, 3 * kUnitsPerSecond);
  const auto last = std::ranges::find_if(all, &MediaPacket::is_last);
  ASSERT_NE(last, all.end());
  // From the marked packet on there is no other picture, so the mark sits on the last one.
  EXPECT_EQ(std::count_if(last, all.end(), [](const auto& p) { return p->stream_number == 1; }), 1);
  // Pictures are decoded in another order than they are shown.
  std::set<int64_t> shown;
  for (const auto& packet : all) {
    if (packet->stream_number == 1) shown.insert(packet->start / (kUnitsPerSecond / 25));
  }
  // 25 different numbers with 24 between the least and the greatest leave no gap, and no picture
  // has the time of another.
  EXPECT_EQ(shown.size(), 25u);
  EXPECT_EQ(*shown.rbegin() - *shown.begin(), 24);

  const struct {
    const char* what;
    int64_t target;
    // The key picture that reading must begin with: 0.7 s leads to 0.4, 0.39 to 0 although 0.4 is
    // nearer, and 2 s to 0.8.
    int64_t picture;
  } cases[] = {
      {"between key pictures", kUnitsPerSecond * 7 / 10, kUnitsPerSecond * 4 / 10},
      {"shortly before a key picture", kUnitsPerSecond * 39 / 100, 0},
      {"behind the last picture", 2 * kUnitsPerSecond, kUnitsPerSecond * 8 / 10},
      {"back to the beginning", 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The container was read to its end before, so seeking has to bring ended tracks back too.
    ASSERT_TRUE(file.container.Seek(c.target, nullptr));
    all = file.ReadAll();
    const auto sound = std::ranges::find(all, 2, &MediaPacket::stream_number);
    const auto picture = std::ranges::find(all, 1, &MediaPacket::stream_number);
    ASSERT_NE(sound, all.end());
    ASSERT_NE(picture, all.end());
    // One packet more than is heard.
    EXPECT_GT((*sound)->start, c.target - kUnitsPerSecond / 20);
    // A packet lasts 1024 / 44100 s, about 23 ms: the one before the target ends by then and began
    // less than 50 ms earlier.
    EXPECT_LE((*sound)->stop, c.target);
    EXPECT_EQ((*picture)->start, c.picture);
    EXPECT_TRUE((*picture)->sync_point);
  }
  EXPECT_FALSE(file.container.Seek(4 * kUnitsPerSecond, nullptr));
}

// When the first picture, and the first sound that isn't only decoded, begin in the movie.
std::pair<double, double> Begins(Opened* file) {
  std::pair<double, double> first{1e9, 1e9};
  file->container.Seek(0, nullptr);
  for (const auto& packet : file->ReadAll()) {
    double& time = packet->stream_number == 1 ? first.first : first.second;
    // Pictures come in decoding order, so the least time has to be looked for. Times before 0
    // belong to what the edit list leaves out.
    if (packet->start >= 0) time = std::min(time, packet->start * 1.0 / kUnitsPerSecond);
  }
  return first;
}

TEST(QuickTimeContainer, FollowsTheBeginningOfEditLists) {
  const std::string film = test::MakeMedia("film.mp4", kLongSong);
  const struct {
    const char* what;
    std::string arguments;
    double picture, sound;
  } cases[] = {
      {"as an encoder leaves them", "-i " + film, 0, 0},
      {"sound that begins later",
       "-i " + film + " -itsoffset 0.5 -i " + film + " -map 0:v -map 1:a", 0, 0.5},
      {"pictures that begin later",
       "-itsoffset 0.5 -i " + film + " -i " + film + " -map 0:v -map 1:a", 0.5, 0},
      {"cut between key pictures", "-ss 0.6 -i " + film, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Copying keeps the samples, so a cut at 0.6 s has to begin with the key picture at 0.4. What
    // lies between gets times before 0, which Begins passes over.
    Opened file(Media("edited.mp4", c.arguments + " -c copy"));
    ASSERT_TRUE(file.playable);
    const auto [picture, sound] = Begins(&file);
    EXPECT_NEAR(picture, c.picture, 0.001);
    // Sound can only begin with a whole packet, so it may be off by the 23 ms of one.
    EXPECT_NEAR(sound, c.sound, 0.025);
  }
  std::string damaged = test::ReadFile(film);
  damaged.replace(damaged.rfind("elst") + 12, 4, "\x7F\xFF\xFF\xFF");
  Opened file(damaged);
  EXPECT_EQ(Begins(&file).second, 0) << "an edit list that leaves nothing";
}

TEST(QuickTimeContainer, BelievesNoSizeThatCantBe) {
  for (const char* codec : {"aac", "mp2"}) {
    for (const char size : {'\x08', '\x30'}) {  // in a signed field of 30 bits, one is negative
      SCOPED_TRACE(codec);
      std::string bytes = Media("codec.mp4", std::string(kTone) + " -c:a " + codec);
      // This field is the size shared by all samples. 0x08000000 is 134,217,728 bytes, more than
      // the file has, and 0x30000000 as a signed number of 30 bits is -268,435,456.
      bytes.replace(bytes.find("stsz") + 8, 4, size + std::string(3, 0));
      Opened file(bytes);
      if (file.playable) {
        EXPECT_EQ(file.ReadAll().size(), 0u);
      }
    }
  }
}

// For the sanitizers: whatever a file holds, reading it comes to an end.
TEST(QuickTimeContainer, ComesThroughFilesOfAnyKind) {
  // With faststart the tables stand before the samples, so that damage in front of mdat hits them.
  const std::string good = Media("long.mp4", std::string(kLongSong) + " -movflags faststart");
  const size_t tables = good.find("mdat");
  std::mt19937 random(1);
  for (int i = 0; i < 500; ++i) {
    // Every fourth file is cut short, and i % 7 places are overwritten: number 9 stays whole with
    // two damages, number 8 is cut and has one.
    std::string bytes = good.substr(0, i % 4 ? good.size() : random() % good.size());
    for (int damages = i % 7; damages > 0; --damages) {
      const size_t place = random() % tables;
      if (place < bytes.size()) bytes[place] = static_cast<char>(random());
    }
    Opened file(std::move(bytes));
    if (!file.playable) continue;
    file.container.Seek(random() % 30 * (kUnitsPerSecond / 10), nullptr);
    file.ReadAll();
  }
}

TEST(QuickTimeContainer, LooksNoFurtherWhenTheFirstBoxIsNoneOfItsFormat) {
  // As a box it would be 4096 bytes long.
  const Opened file(std::string("\0\0\x10\0RIFF", 8) + std::string(9000, '\0'));
  EXPECT_FALSE(file.open);
  int64_t position = 0;
  file.stream->GetPosition(&position);
  // Looking for the next box would have moved the stream to 4096.
  EXPECT_LE(position, 16);
}

TEST(QuickTimeContainer, ReadsTheHeadOfEachTrackOnce) {
  constexpr int kTracks = 60;
  std::string arguments = "-f lavfi -i sine=r=8000:d=0.1 -c:a aac";
  for (int i = 0; i < kTracks; ++i) arguments += " -map 0";
  const std::string bytes = Media("tracks.mp4", arguments);
  const auto stream = zenmo::Make<test::CountingStream>(bytes.data(), bytes.size());
  QuickTimeContainer container(stream.get());
  std::vector<scoped_refptr<Track>> tracks;
  ASSERT_TRUE(container.Open() && container.GetTracks(tracks));
  EXPECT_EQ(std::ssize(tracks), kTracks);
  // This allows 50 reads a track, 3000 in all. Searching from the front for each track would pass
  // 60 * 61 / 2 = 1830 tracks instead of 60.
  EXPECT_LT(stream->reads, 50 * kTracks);
}

}  // namespace
}  // namespace playcore
