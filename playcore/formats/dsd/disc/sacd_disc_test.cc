/*
 * Builds SACD images in memory, damages chosen bytes in some of them, and compares what the reader
 * gives with the frames that went in. Disc puts a reader straight on a memory medium, while the
 * drive tests serve an image file as a drive and can make one of its sectors fail. Play goes the
 * longer way, through stream and container to decoded samples. The frames are random, so a test
 * keeps the SacdImage that it wrote and takes its expected frames from there.
 */
#include "playcore/formats/dsd/disc/sacd_disc.h"

#include <gmock/gmock.h>

#include <random>

#include "platform/cdrom/testing/test_discs.h"
#include "playcore/formats/dsd/disc/sacd_media_disc.h"
#include "playcore/formats/dsd/enumerate_super_cd_tracks.h"
#include "playcore/formats/dsd/super_cd_container.h"
#include "playcore/formats/dsd/super_cd_stream.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/formats/dsd/testing/memory_medium.h"
#include "playcore/formats/dsd/testing/sacd_image.h"

namespace playcore {
namespace {

using Bytes = std::vector<uint8_t>;
using Frames = SacdImage::Frames;

// For two channels: 2,822,400 bits a second are 4,704 bytes in 1/75 s for one channel, and twice
// that is 9,408.
constexpr size_t kFrameSize = 9408;
// These three count sectors, not bytes; Put multiplies them by 2,048.
constexpr int kStereoToc = SacdImage::AreaSector(0);
constexpr int kTrackList = kStereoToc + SacdImage::kTrackListOffset;
constexpr int kSound = SacdImage::kFirstSoundSector;

// The reader doesn't look into frames.
Frames Noise(const std::vector<size_t>& sizes) {
  // Lives on between calls, so a second call with the same sizes goes on with new bytes. Two
  // results of TwoAreas() therefore differ in their sound.
  static std::minstd_rand random;
  Frames frames;
  for (size_t size : sizes) {
    for (uint8_t& byte : frames.emplace_back(size)) byte = static_cast<uint8_t>(random() >> 8);
  }
  return frames;
}
Frames PlainNoise(size_t count) { return Noise(std::vector(count, kFrameSize)); }

// The compressed sizes cover the edges: tiny frames, of which several can start in one sector, and
// one of 28,225 bytes, which is 6 * 4,704 + 1 and fills the buffer of ReadAll to the last byte.
SacdImage TwoAreas() {
  return {.areas = {{.tracks = {{PlainNoise(20), "One"}, {PlainNoise(3), "Two"}}},
                    {.channels = 6,
                     .dst = true,
                     .tracks = {{Noise({9000, 1, 2041, 30, 30, 30, 30, 30, 28225, 40}), "Three"}}}},
          .album = "Album",
          .artist = "Artist"};
}

// Overwrites in place and keeps the image's length, so everything behind stays where the tables
// say. The offset is right only for images with sectors of 2,048 bytes.
void Put(std::string* image, int sector, int offset, const std::string& bytes) {
  image->replace(sector * 2048 + offset, bytes.size(), bytes);
}

// The reader keeps a pointer to the medium, so the medium is declared first and destroyed last.
struct Disc {
  explicit Disc(std::string image) : medium(std::move(image), kSacdMedia) {
    open = reader.Open(medium.get());
  }

  // A damaged frame is empty.
  Frames ReadAll() {
    Frames frames;
    for (;;) {
      // Holds exactly one full frame, with one byte more for DST, so anything longer has to come
      // back as damaged. Without a selected track the size is 0, and ReadFrame returns false
      // before it touches the buffer.
      Bytes frame(reader.ChannelCount() * 4704 + reader.IsDst());
      int length = static_cast<int>(frame.size());
      SacdFrame kind;
      if (!reader.ReadFrame(frame.data(), &length, &kind)) return frames;
      // ReadFrame leaves the length alone for a damaged frame, so it would still be the size of
      // the whole buffer.
      if (kind == SacdFrame::kDamaged) length = 0;
      EXPECT_TRUE(length == 0 || (kind == SacdFrame::kDst) == reader.IsDst());
      frames.emplace_back(frame.begin(), frame.begin() + length);
    }
  }
  Frames Read(int track, SacdArea area = kTwoChannelArea) {
    EXPECT_TRUE(reader.SelectTrack(track, area));
    return ReadAll();
  }

  MemoryMedium medium;
  sacd_disc_t reader;
  bool open;
};

TEST(SacdDisc, GivesEveryFrameOfATrackAndNoOther) {
  const SacdImage image = TwoAreas();
  for (int sector_size : {2048, 2064}) {
    SCOPED_TRACE(sector_size);
    Disc disc(image.Write(sector_size));
    ASSERT_TRUE(disc.open);
    EXPECT_TRUE(disc.Read(0, kMultichannelArea) == image.areas[1].tracks[0].frames);
    EXPECT_EQ(disc.reader.SpeakerLayout(), 4);
    EXPECT_TRUE(disc.Read(1) == image.areas[0].tracks[1].frames);
    EXPECT_TRUE(disc.Read(0) == image.areas[0].tracks[0].frames);
    // The 20 frames have 188,160 bytes, which would just fit into 92 sectors; the packet headers
    // and time codes push them into a 93rd.
    EXPECT_EQ(disc.reader.DataSize(), 93 * sector_size);
    // A refused track also drops the one selected before, hence no channels and no frames below.
    EXPECT_FALSE(disc.reader.SelectTrack(-1, kTwoChannelArea));
    EXPECT_FALSE(disc.reader.SelectTrack(2, kTwoChannelArea));
    EXPECT_EQ(disc.reader.ChannelCount(), 0);
    EXPECT_TRUE(disc.ReadAll().empty());
  }
}

TEST(SacdDisc, GivesAFrameThatStartsInASharedSectorToTheSecondTrack) {
  const SacdImage image = TwoAreas();
  const Frames& frames = image.areas[0].tracks[0].frames;
  std::string bytes = image.Write();
  // The third frame starts in the tenth sector.
  Put(&bytes, kTrackList, 8 + 4, BigEndian(kSound + 9, 4));
  // The first track now has sectors 0 to 9 and the second 9 to 92, so both contain sector 9. The
  // first track needs it for the end of its second frame, and the second track has to skip that
  // same piece.
  Put(&bytes, kTrackList, 1028, BigEndian(10, 4) + BigEndian(84, 4));
  Disc disc(bytes);
  EXPECT_TRUE(disc.Read(0) == Frames(frames.begin(), frames.begin() + 2));
  EXPECT_TRUE(disc.Read(1) == Frames(frames.begin() + 2, frames.end()));
}

// The first track is cut down to sectors 30 to 39. Those are 20,480 bytes, in which at most three
// frames of 9,408 can start. With the whole area it begins at the area's first sector instead and
// reaches up to the second track, so all 20 frames come back.
TEST(SacdDisc, TracksOfTheWholeAreaIncludeTheirPauses) {
  const SacdImage image = TwoAreas();
  std::string bytes = image.Write();
  Put(&bytes, kTrackList, 8, BigEndian(kSound + 30, 4));
  Put(&bytes, kTrackList, 1028, BigEndian(10, 4));
  Disc disc(bytes);
  EXPECT_LT(disc.Read(0).size(), 4);
  disc.reader.SetWholeArea(true);
  EXPECT_TRUE(disc.Read(0) == image.areas[0].tracks[0].frames);
}

// Times outside the track are clamped: -5 goes to its beginning, and 1e30 to its end, where no
// frame is left. Without a time list the expected answer is 0 for any time, as SeekSeconds takes
// the share 0 when there is no duration.
TEST(SacdDisc, SeeksWithinTheTrack) {
  const SacdImage image = TwoAreas();
  std::string without_times = image.Write();
  Put(&without_times, kStereoToc + SacdImage::kTimeListOffset, 0, "SACDnone");
  const struct {
    std::string image;
    double seconds;
    int first_frame;
  } cases[] = {
      {image.Write(), 0, 0},     {image.Write(), 10 / 75.0, 10}, {image.Write(), -5, 0},
      {image.Write(), 1e30, 20}, {without_times, 0, 0},          {without_times, 1, 0},
  };
  const Frames& frames = image.areas[0].tracks[0].frames;
  for (const auto& c : cases) {
    Disc disc(c.image);
    disc.Read(0);
    EXPECT_NEAR(disc.reader.SeekSeconds(c.seconds), c.first_frame / 75.0, 1e-9);
    // The returned time alone wouldn't show where the reader stands, so the frames that follow are
    // compared too.
    EXPECT_TRUE(disc.ReadAll() == Frames(frames.begin() + c.first_frame, frames.end()))
        << c.seconds;
  }
}

// The first 1,500 frames have 150,000 bytes and the rest 7,500,000, so a guess by the share of
// sectors is far off. The short track in front makes the times of this one start above 0. A seek
// lands on the first frame that starts in a sector, so it may stop a few frames early but never
// late.
TEST(SacdDisc, FindsTheTimeAmongFramesOfAnySize) {
  // The second half has most of the bytes.
  std::vector<size_t> sizes(3000, 100);
  std::fill(sizes.begin() + 1500, sizes.end(), 5000);
  const Frames frames = Noise(sizes);
  const SacdImage image = {.areas = {{.dst = true, .tracks = {{Noise({50, 50})}, {frames}}}}};
  Disc disc(image.Write());
  disc.Read(1);
  for (const int target : {1, 700, 1499, 1501, 2990}) {
    const int reached = std::lround(disc.reader.SeekSeconds(target / 75.0) * 75);
    EXPECT_LE(reached, target);
    EXPECT_GT(reached, target - 20);
    EXPECT_TRUE(disc.ReadAll() == Frames(frames.begin() + reached, frames.end())) << target;
  }
}

TEST(SacdDisc, FillsUpShortFramesAndDropsBrokenOnes) {
  Frames frames = Noise({5000, kFrameSize + 1, kFrameSize, kFrameSize, kFrameSize});
  std::string bytes = SacdImage{.areas = {{.tracks = {{frames}}}}}.Write();
  // No packet fits with this length: behind the count byte and these two bytes the data begins at
  // 3, and 3 + 2,047 is 2,050, past the sector's 2,048.
  Put(&bytes, kSound + 13, 1, BigEndian(2 << 11 | 2047, 2));  // a packet of the fourth frame
  frames[0].resize(kFrameSize, 0xAA);
  frames[1] = frames[3] = {};
  EXPECT_TRUE(Disc(bytes).Read(0) == frames);
}

// The length in the table reaches far past the medium, which is cut after 11 whole sectors of
// sound. Two frames are complete, and the third is a piece filled up with silence. In the
// compressed area the cut takes the end of the ninth frame and the whole tenth, which leaves
// eight.
TEST(SacdDisc, ATrackEndsWhereTheMediumEnds) {
  const SacdImage image = TwoAreas();
  std::string bytes = image.Write();
  Put(&bytes, kTrackList, 1028, BigEndian(UINT32_MAX, 4));
  const Frames frames = Disc(bytes.substr(0, (kSound + 11) * 2048 + 100)).Read(0);
  ASSERT_EQ(frames.size(), 3);
  EXPECT_TRUE(frames[1] == image.areas[0].tracks[0].frames[1]);
  EXPECT_EQ(frames[2].back(), 0xAA);

  // Of a compressed frame no piece comes.
  EXPECT_EQ(Disc(bytes.substr(0, bytes.size() - 4096)).Read(0, kMultichannelArea).size(), 8);
}

// Opens a track as the player does, and decodes it. Nothing when it doesn't open.
std::optional<std::vector<float>> Play(const base::FilePath& path, int track) {
  HRESULT result = S_OK;
  SuperCDContainer container(zenmo::Make<SuperCDStream>(path, track, nullptr, &result).get());
  if (FAILED(result) || !container.Open()) return std::nullopt;
  container.Seek(0, nullptr);
  std::vector<float> pcm;
  // Clearing the list after each round makes its front a packet of the latest read.
  for (PacketList packets; container.ReadPacket(packets); packets.clear()) {
    const auto* samples = reinterpret_cast<const float*>(packets.front()->data.data());
    pcm.insert(pcm.end(), samples, samples + packets.front()->data.length() / sizeof(float));
  }
  return pcm;
}

TEST(SacdDisc, ListsWhatIsSoundInBrokenTables) {
  constexpr int kMaster = SacdImage::kMasterSector, kTexts = kStereoToc + SacdImage::kTextsOffset;
  const std::string far = BigEndian(0xFFFF, 2), zero = BigEndian(0, 2);
  // Each case overwrites one spot in a fresh copy of the same image; the first changes nothing and
  // shows the list of a sound disc.
  const struct {
    const char* what;
    int sector, offset;
    std::string bytes;
    std::wstring listed;  // the album, then title and channels of each track
    bool plays;
  } cases[] = {
      {"nothing", 0, 0, "", L"Album One2 Two2 Three6", true},
      {"the other signature", kStereoToc, 0, "MULCHTOC", L"Album One2 Two2 Three6", true},
      {"a later version", kMaster, 9, "\x15", L"", false},
      {"a text sector missing", kMaster + 8, 0, "X", L"", false},
      {"the closing sector missing", kMaster + 9, 0, "X", L"", false},
      {"an area of a later version", kStereoToc, 8, "\2", L"Album Three6", true},
      {"an area of length 0", kMaster, 84, zero, L"Album Three6", true},
      {"an area longer than the disc", kMaster, 84, far, L"Album Three6", true},
      {"an area longer than was read", kStereoToc, 10, far, L"Album One2 Two2 Three6", true},
      {"the album outside", kMaster + 1, 16, far, L" One2 Two2 Three6", true},
      {"a title outside", kTexts, 8, far, L"Album 2 Two2 Three6", true},
      {"texts without an end", kTexts + 1, 0, std::string(4096, '\1'), L"Album 2 2 Three6", true},
      {"no time list", kTrackList + 1, 0, "X", L"Album 2 2 Three6", true},
      {"no track list", kTrackList, 0, "X", L"Album 2 2 Three6", false},
      {"255 channels", SacdImage::AreaSector(1), 32, "\xFF", L"Album One2 Two2 Three255", true},
      {"no channels", SacdImage::AreaSector(1), 32, zero, L"Album One2 Two2 Three0", true},
      {"a start outside", kTrackList, 8, far + far, L"Album One2 Two2 Three6", true},
  };
  const std::string sound = TwoAreas().Write();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::string bytes = sound;
    Put(&bytes, c.sector, c.offset, c.bytes);
    const auto path = base::FilePath::FromUTF8(test::WriteFile("broken.iso", bytes));
    std::vector<SuperCDTrackRecord> records;
    std::wstring listed = EnumerateSuperCDTracks(path, &records) ? records[0].album : L"";
    for (const auto& record : records) {
      listed += L" " + record.title + std::to_wstring(record.channels);
    }
    EXPECT_EQ(listed, c.listed);
    // Playing means only that the track opens. One whose start lies outside the disc opens too,
    // and may give no samples.
    EXPECT_EQ(Play(path, 0).has_value(), c.plays);
    // Index 2 exists only while both areas are listed, and its track opens only with its true six
    // channels; with 0 or 255 it is listed but refused.
    EXPECT_EQ(Play(path, 2).has_value(), listed.ends_with(L'6') && records.size() == 3);
  }
}

TEST(SacdDrive, PlaysOneSilentFrameForASectorThatCannotBeRead) {
  const DsdSound sound = Modulate(Tone(1000, 0.5), 2822400 / 75 * 30);
  const SacdImage image = {.areas = {{.tracks = {{CutIntoFrames(sound)}}}}};
  test::SetDrives("D=" + test::WriteFile("disc.iso", image.Write()));
  const base::FilePath root(L"D:\\");
  const std::vector<float> whole = Play(root, 0).value();
  EXPECT_EQ(whole.size() / 2, 30 * 588 - 3);

  test::DriveFaults faults;
  faults.bad_sector = kSound + 48;  // in the middle of frame 10
  const std::vector<float> damaged = Play(root, 0).value();
  ASSERT_EQ(damaged.size(), whole.size());
  const size_t begin = 10 * 588, end = 11 * 588, two_ms = 88;
  // Samples are interleaved, so i / 2 is the time. Frame 10 spans 5,880 to 6,468: before 5,792 and
  // after 6,556 the sound must be untouched, and between 5,968 and 6,380 silent. The 88 samples on
  // both sides of each edge are left unchecked.
  for (size_t i = 0; i < whole.size(); ++i) {
    if (i / 2 + two_ms < begin || i / 2 > end + two_ms) {
      ASSERT_EQ(damaged[i], whole[i]) << i;
    } else if (i / 2 > begin + two_ms && i / 2 + two_ms < end) {
      ASSERT_NEAR(damaged[i], 0, 1e-4) << i;
    }
  }
}

TEST(SacdDrive, ReadsAnyRangeUpToABadSectorOrTheEnd) {
  const std::string image = TwoAreas().Write();
  test::SetDrives("D=" + test::WriteFile("disc.iso", image));
  test::DriveFaults faults;
  faults.bad_sector = kSound + 10;
  const auto media = sacd_media_disc_t::Open(L"D:");
  ASSERT_TRUE(media);
  const int64_t sound = kSound * 2048, size = std::ssize(image);
  // The third case takes all paths of Read: 2,047 bytes to the end of a sector, a run of three
  // sectors, then 809 bytes. In the fourth, a run of 32 sectors fails and the ten before the bad
  // one come singly.
  const struct {
    int64_t position, count, delivered;
  } cases[] = {
      {sound + 1000, 5000, 5000}, {sound + 1000, 10, 10},       {sound + 1, 9000, 9000},
      {sound, 65536, 10 * 2048},  {sound + 10 * 2048, 8192, 0}, {size - 5000, 65536, 5000},
  };
  for (const auto& c : cases) {
    std::string bytes(c.count, '\0');
    media->Seek(c.position);
    bytes.resize(media->Read(bytes.data(), c.count));
    EXPECT_TRUE(bytes == image.substr(c.position, c.delivered)) << c.position;
    EXPECT_EQ(media->Position(), c.position + c.delivered);
  }
}

TEST(SacdDrive, IsWokenOnlyByAPathThatNamesIt) {
  // The data disc is long enough to have sector 510, which ends at byte 1,046,528, so it is turned
  // down for its content and not for a failed read.
  test::SetDrives("D=" + test::WriteFile("disc.iso", TwoAreas().Write()) +
                  ";E=" + test::WriteFile("data.iso", std::string(2'000'000, 'x')));
  test::DriveFaults faults;
  for (const wchar_t* path : {L"Demo", L"DISC/MASTER1.TOC", L"D:\\song.mp3", L"D:\\image.iso"}) {
    EXPECT_FALSE(OpenSuperCDMedia(base::FilePath(path))) << path;
  }
  // Has to stand before the next two calls, which do open drives.
  EXPECT_EQ(faults.opened, 0);
  EXPECT_FALSE(OpenSuperCDMedia(base::FilePath(L"E:")));
  EXPECT_TRUE(OpenSuperCDMedia(base::FilePath(L"D:")));
}

}  // namespace
}  // namespace playcore
