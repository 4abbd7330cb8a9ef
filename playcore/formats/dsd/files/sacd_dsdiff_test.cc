/*
 * Builds small DSDIFF files in memory and checks what the reader makes of them: tracks, seeking,
 * the way past damage, speakers and refusals. Frames are filled with their own number, so the
 * first byte of each one read tells which it was; ReadFrames collects these, and Numbers gives the
 * row to expect. ReadFrames runs to the end of the selected track, so a test has to select or seek
 * before it reads again.
 */
#include "playcore/formats/dsd/files/sacd_dsdiff.h"

#include <gtest/gtest.h>

#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/formats/dsd/testing/memory_medium.h"
#include "playcore/formats/testing/counting_stream.h"

namespace playcore {
namespace {

using Bytes = std::vector<uint8_t>;
using testing::Message;

constexpr int kRate = 2822400;
// 2822400 / 8 bits * 2 channels / 75 frames per second.
constexpr int kFrameSize = 9408;

// Frames that are told apart by the byte that fills them.
DsdSound Counting(int frames) {
  DsdSound sound{2, kRate, {}};
  for (int i = 0; i < frames; ++i) sound.bytes.insert(sound.bytes.end(), kFrameSize, i % 128);
  return sound;
}

std::vector<Bytes> DstFrames(int count) {
  std::vector<Bytes> frames;
  // Sizes change halfway and then from frame to frame, so no place can be found by multiplying.
  // Odd ones, such as the 1005 bytes of frame 75 of 100, also need a byte of padding.
  for (int i = 0; i < count; ++i) frames.push_back(Bytes(i < count / 2 ? 100 : 1000 + i % 7, i));
  return frames;
}

// The first byte of each frame of the selected track.
std::vector<int> ReadFrames(sacd_reader_t& reader) {
  std::vector<int> frames;
  Bytes frame(kFrameSize);
  SacdFrame kind;
  for (;;) {
    // Set anew each time: ReadFrame leaves the size of a DST frame here, and would take it as the
    // limit for the next one.
    int length = kFrameSize;
    if (!reader.ReadFrame(frame.data(), &length, &kind)) break;
    EXPECT_EQ(kind, reader.IsDst() ? SacdFrame::kDst : SacdFrame::kDsd);
    frames.push_back(frame[0]);
  }
  // The end of a track is told in the same way as damage.
  EXPECT_EQ(kind, SacdFrame::kDamaged);
  return frames;
}

std::vector<int> Numbers(int begin, int end) {
  std::vector<int> numbers;
  for (int i = begin; i < end; ++i) numbers.push_back(i);
  return numbers;
}

TEST(SacdDsdiff, CutsTheSoundIntoTracksAtItsMarks) {
  // 4 seconds. A start at 1.5 s is frame 112.5, and told as 2 s less 0.5 s.
  const std::string sound = DsdiffSound(Counting(300));
  const std::string properties = DsdiffProperties(2, kRate);
  // The third start is told as 2 s and one second's worth of samples, so it stands at 3 s, frame
  // 225.
  const std::string starts = DsdiffMark(0, 0, 0, 0) + DsdiffMark(0, 0, 0, 2, 0, -kRate / 2) +
                             DsdiffMark(0, 0, 0, 2, kRate);
  const struct {
    const char* what;
    std::vector<std::string> chunks;
    // The first frame, and the one behind the last. In the last case the starts stand at 3 s, 1 s
    // and 9 hours. The second start pulls the first track's stop back to 1 s, which leaves it
    // empty, and the third is held at the sound's end, 4 s, where nothing is left to read.
    std::vector<std::pair<int, int>> tracks;  // frames
  } cases[] = {
      {"no marks", {properties, sound}, {{0, 300}}},
      {"starts behind the sound",
       {properties, sound, MakeChunk("DIIN", starts)},
       {{0, 112}, {112, 225}, {225, 300}}},
      {"starts before the sound",
       {properties, MakeChunk("DIIN", starts), sound},
       {{0, 112}, {112, 225}, {225, 300}}},
      {"a start and a stop",
       {properties, sound, MakeChunk("DIIN", DsdiffMark(0, 0, 0, 1) + DsdiffMark(1, 0, 0, 3))},
       {{75, 225}}},
      {"marks far beyond the sound, and in the wrong order",
       {properties, sound,
        MakeChunk("DIIN",
                  DsdiffMark(0, 0, 0, 3) + DsdiffMark(0, 0, 0, 1) + DsdiffMark(0, 9, 0, 0))},
       {{225, 225}, {75, 300}, {300, 300}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    MemoryMedium medium(MakeDsdiff(c.chunks), kDsdiffMedia);
    sacd_dsdiff_t reader;
    ASSERT_TRUE(reader.Open(medium.get()));
    ASSERT_EQ(reader.TrackCount(kTwoChannelArea), c.tracks.size());
    for (size_t i = 0; i < c.tracks.size(); ++i) {
      SCOPED_TRACE(Message() << "track " << i);
      const auto [begin, end] = c.tracks[i];
      ASSERT_TRUE(reader.SelectTrack(i, kTwoChannelArea));
      SacdTrackInfo info;
      reader.GetTrackInfo(i, &info);
      EXPECT_EQ(info.duration, reader.CurrentDuration());
      // Times aren't rounded to frames, but reading is. The track from 0 to 1.5 s lasts 112.5
      // frames and gives 112, the one from 1.5 to 3 s lasts as long and gives 113.
      EXPECT_NEAR(info.duration, (end - begin) / 75.0, 0.5 / 75 + 1e-9);
      std::vector<int> expected = Numbers(begin, end);
      // Counting fills frame 130 with 2.
      for (int& frame : expected) frame %= 128;
      EXPECT_EQ(ReadFrames(reader), expected);
    }
    EXPECT_FALSE(reader.SelectTrack(c.tracks.size(), kTwoChannelArea));
  }
}

TEST(SacdDsdiff, FillsUpTheLastFrameWithSilence) {
  DsdSound sound = Counting(2);
  // The second frame has 101 bytes for 2 channels. The last one has no partner, so it is dropped,
  // and silence begins after 100.
  sound.bytes.resize(kFrameSize + 101);
  MemoryMedium medium(MakeDsdiff({DsdiffProperties(2, kRate), DsdiffSound(sound)}), kDsdiffMedia);
  sacd_dsdiff_t reader;
  ASSERT_TRUE(reader.Open(medium.get()));
  Bytes frame(kFrameSize);
  int length = kFrameSize;
  SacdFrame kind;
  ASSERT_TRUE(reader.ReadFrame(frame.data(), &length, &kind));
  ASSERT_TRUE(reader.ReadFrame(frame.data(), &length, &kind));
  EXPECT_EQ(length, kFrameSize);
  Bytes expected(kFrameSize, 0xAA);
  std::fill_n(expected.begin(), 100, 1);
  EXPECT_TRUE(frame == expected);
  EXPECT_FALSE(reader.ReadFrame(frame.data(), &length, &kind));
}

TEST(SacdDsdiff, FindsDstFramesWithAndWithoutAnIndex) {
  const std::string properties = DsdiffProperties(2, kRate, MakeChunk("CMPR", "DST "));
  const std::string sound = DsdiffDstSound(DstFrames(100));
  const std::string marks = MakeChunk("DIIN", DsdiffMark(0, 0, 0, 0) + DsdiffMark(0, 0, 0, 1));
  // The sound follows the properties, so it begins where a file with nothing else would end.
  const int64_t sound_position = MakeDsdiff({properties}).size();
  const std::string index = DsdiffDstIndex(sound, sound_position);
  for (bool indexed : {true, false}) {
    SCOPED_TRACE(indexed);
    MemoryMedium medium(MakeDsdiff({properties, sound, indexed ? index : "", marks}), kDsdiffMedia);
    sacd_dsdiff_t reader;
    ASSERT_TRUE(reader.Open(medium.get()));
    EXPECT_EQ(reader.TrackCount(kTwoChannelArea), 2);
    ASSERT_TRUE(reader.SelectTrack(1, kTwoChannelArea));
    EXPECT_EQ(ReadFrames(reader), Numbers(75, 100));
    // The track starts at frame 75, so this time falls into the middle of frame 85. The answer is
    // that frame's beginning, counted from the track's start.
    EXPECT_NEAR(reader.SeekSeconds(10.5 / 75), 10 / 75.0, 1e-9);
    EXPECT_EQ(ReadFrames(reader), Numbers(85, 100));
  }
}

TEST(SacdDsdiff, PassesOverDamageBetweenDstFrames) {
  std::string sound = DsdiffDstSound(DstFrames(10));
  // Keeps the id, but claims 2^64 - 1 bytes. The reader then looks for the next id from the
  // following byte on, and only the frame filled with 3 is lost.
  sound.replace(sound.find("DSTF", 400), 12, "DSTF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF");
  MemoryMedium medium(MakeDsdiff({DsdiffProperties(2, kRate), sound}), kDsdiffMedia);
  sacd_dsdiff_t reader;
  ASSERT_TRUE(reader.Open(medium.get()));
  std::vector<int> expected = Numbers(0, 10);
  expected.erase(expected.begin() + 3);
  EXPECT_EQ(ReadFrames(reader), expected);
}

TEST(SacdDsdiff, PassesOverAHoleInLargeReads) {
  std::vector<Bytes> frames = DstFrames(10);
  // The filling is the first letter of the ids, so every byte of the hole looks like the start of
  // one.
  frames[3].assign(1'000'000, 'D');  // more than any frame has
  const std::string file = MakeDsdiff({DsdiffProperties(2, kRate), DsdiffDstSound(frames)});
  const auto stream = zenmo::Make<test::CountingStream>(file.data(), file.size());
  SACDMediaWrapper medium(stream, kDsdiffMedia);
  sacd_dsdiff_t reader;
  ASSERT_TRUE(reader.Open(&medium));
  std::vector<int> expected = Numbers(0, 10);
  expected.erase(expected.begin() + 3);
  EXPECT_EQ(ReadFrames(reader), expected);
  // In blocks that move on by 4094 bytes the hole takes about 245 reads. Going through it byte by
  // byte would take a million.
  EXPECT_LT(stream->reads, 1000);
}

TEST(SacdDsdiff, TellsWhereTheSpeakersStand) {
  const std::string layout = MakeChunk("LSCO", BigEndian(2, 2));
  const struct {
    int channels;
    std::string more;
    int layout;
  } cases[] = {{2, "", 0}, {5, "", 3}, {6, "", 4}, {4, "", 65535}, {4, layout, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(Message() << c.channels << " channels");
    // 4704 bytes are 1/75 second of one channel. Open needs at least one whole frame.
    DsdSound sound{c.channels, kRate, Bytes(c.channels * 4704)};
    MemoryMedium medium(
        MakeDsdiff({DsdiffProperties(c.channels, kRate, c.more), DsdiffSound(sound)}),
        kDsdiffMedia);
    sacd_dsdiff_t reader;
    ASSERT_TRUE(reader.Open(medium.get()));
    EXPECT_EQ(reader.SpeakerLayout(), c.layout);
    // Without marks there is one track, so the count is 1 or 0 and can be compared with the
    // condition.
    EXPECT_EQ(reader.TrackCount(kMultichannelArea), c.channels > 2);
  }
}

TEST(SacdDsdiff, RefusesWhatHasNoSound) {
  const std::string properties = DsdiffProperties(2, kRate);
  // One whole frame, enough for Open, so that each file below which uses it is refused for the
  // reason it names.
  const std::string sound = DsdiffSound(Counting(1));
  const struct {
    const char* what;
    std::string file;
  } cases[] = {
      {"nothing", ""},
      {"other form", MakeChunk("FRM8", "AIFF")},
      {"no sound", MakeDsdiff({properties})},
      {"no properties", MakeDsdiff({sound})},
      {"properties of something else", MakeDsdiff({MakeChunk("PROP", "PIC "), sound})},
      {"rate 0", MakeDsdiff({DsdiffProperties(2, 0), sound})},
      {"no channels", MakeDsdiff({DsdiffProperties(0, kRate), sound})},
      {"no frames", MakeDsdiff({properties, MakeChunk("DSD ", "12")})},
      {"no DST frames", MakeDsdiff({properties, DsdiffDstSound({})})},
      {"DST sound without its first chunk", MakeDsdiff({properties, MakeChunk("DST ", "DSTF")})},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    MemoryMedium medium(c.file, kDsdiffMedia);
    EXPECT_FALSE(sacd_dsdiff_t().Open(medium.get()));
  }
}

TEST(SacdDsdiff, BelievesNoChunkSize) {
  // As a signed number this size is still positive, while the other one, all bits set, becomes -1.
  // They go wrong in different ways if sums are made with them unchecked.
  const std::string huge = BigEndian(uint64_t{1} << 62, 8);
  for (const std::string& size : {huge, std::string(8, '\xFF')}) {
    for (const char* id : {"DSD ", "ID3 ", "DIIN", "DSTI", "ABCD"}) {
      SCOPED_TRACE(id);
      std::string file =
          MakeDsdiff({DsdiffProperties(2, kRate), DsdiffSound(Counting(3)), MakeChunk("ID3 ", "12"),
                      MakeChunk("DIIN", "12"), MakeChunk("DSTI", "12"), MakeChunk("ABCD", "12")});
      // The search starts at 16 to pass over the "DSD " that names the form itself, at 12. The
      // size stands right behind the id.
      file.replace(file.find(id, 16) + 4, 8, size);
      MemoryMedium medium(file, kDsdiffMedia);
      sacd_dsdiff_t reader;
      ASSERT_TRUE(reader.Open(medium.get()));
      EXPECT_EQ(reader.TrackCount(kTwoChannelArea), 1);
    }
  }
}

}  // namespace
}  // namespace playcore
