/*
 * Builds DSF files in memory and compares all the sound read from them, byte by byte, with the
 * sound they were made from. ReadAll collects whole frames until the reader refuses, so expected
 * sound is filled up with 0xAA, silence, to a whole number of frames.
 */
#include "playcore/formats/dsd/files/sacd_dsf.h"

#include <gtest/gtest.h>

#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/formats/dsd/testing/memory_medium.h"

namespace playcore {
namespace {

using Bytes = std::vector<uint8_t>;

// Each byte tells its channel and its place.
DsdSound Counting(int channels, int bytes_per_channel) {
  DsdSound sound{channels, 2822400, Bytes(channels * bytes_per_channel)};
  for (size_t i = 0; i < sound.bytes.size(); ++i) {
    // The two channels of stereo share no value. As 4096 % 97 is 22, neighbouring blocks of a
    // channel differ too, so a group that is left out or read twice shows.
    sound.bytes[i] = i % channels * 100 + i / channels % 97;
  }
  return sound;
}

// All frames of 1/75 second, one behind the other.
Bytes ReadAll(sacd_reader_t& reader) {
  Bytes all;
  SacdFrame kind;
  for (;;) {
    Bytes frame(reader.ChannelCount() * 4704);
    int length = static_cast<int>(frame.size());
    if (!reader.ReadFrame(frame.data(), &length, &kind)) break;
    EXPECT_EQ(kind, SacdFrame::kDsd);
    EXPECT_EQ(length, frame.size());
    all.insert(all.end(), frame.begin(), frame.end());
  }
  EXPECT_EQ(kind, SacdFrame::kDamaged);
  return all;
}

TEST(SacdDsf, JoinsTheBlocksOfTheChannels) {
  for (bool lowest_bit_first : {false, true}) {
    for (int channels : {1, 2, 6}) {
      SCOPED_TRACE(testing::Message() << channels << " channels, " << lowest_bit_first);
      // Neither whole blocks nor whole frames.
      const DsdSound sound = Counting(channels, 10'001);
      MemoryMedium medium(MakeDsf(sound, {.lowest_bit_first = lowest_bit_first}), kDsfMedia);
      sacd_dsf_t reader;
      ASSERT_TRUE(reader.Open(medium.get()));
      EXPECT_EQ(reader.TrackCount(kTwoChannelArea), channels == 2);
      EXPECT_EQ(reader.TrackCount(kMultichannelArea), channels > 2);
      // Counts the sound alone, without what fills up the last blocks.
      EXPECT_EQ(reader.DataSize(), sound.bytes.size());
      ASSERT_TRUE(reader.SelectTrack(0, kTwoChannelArea));
      EXPECT_FALSE(reader.SelectTrack(1, kTwoChannelArea));

      Bytes expected = sound.bytes;
      // 10001 bytes of each channel are two frames of 4704 and 593 bytes of a third.
      expected.resize(3 * 4704 * channels, 0xAA);
      EXPECT_TRUE(ReadAll(reader) == expected);
    }
  }
}

TEST(SacdDsf, SeeksToTheGroupOfBlocksBeforeTheTime) {
  const DsdSound sound = Counting(2, 2822400 / 8 * 3.54);
  MemoryMedium medium(MakeDsf(sound), kDsfMedia);
  sacd_dsf_t reader;
  ASSERT_TRUE(reader.Open(medium.get()));
  EXPECT_EQ(reader.CurrentDuration(), 3);  // whole seconds
  // The end, 3.54, and 100.0, which is held at the end, lead to the beginning of the last group,
  // as groups are rounded down. Its sound is then still played. A time below 0 leads to the first
  // group.
  for (double seconds : {0.0, 1.5, 3.53, 3.54, 100.0, -1.0}) {
    SCOPED_TRACE(seconds);
    const int64_t channel_size = sound.bytes.size() / 2;
    const int64_t byte = std::clamp<int64_t>(seconds * 2822400 / 8, 0, channel_size);
    EXPECT_EQ(reader.SeekSeconds(seconds), byte / 4096 * 4096 * 8 / 2822400.0);
    // A group has 4096 bytes of each channel, so 8192 in the joined sound.
    Bytes expected(sound.bytes.begin() + byte / 4096 * 8192, sound.bytes.end());
    expected.resize((expected.size() + 9407) / 9408 * 9408, 0xAA);
    EXPECT_TRUE(ReadAll(reader) == expected);
  }
}

TEST(SacdDsf, PlaysShortAndCutFiles) {
  MemoryMedium empty(MakeDsf(Counting(2, 0)), kDsfMedia);
  sacd_dsf_t reader;
  ASSERT_TRUE(reader.Open(empty.get()));
  EXPECT_EQ(reader.CurrentDuration(), 0);
  EXPECT_EQ(reader.SeekSeconds(0), 0);
  EXPECT_TRUE(ReadAll(reader).empty());

  const DsdSound sound = Counting(2, 3 * 4096);
  std::string file = MakeDsf(sound);
  // The headers take 28 + 52 + 12 = 92 bytes, and the first group 8192.
  file.resize(92 + 8192 + 4096);  // the second group lacks its second channel
  MemoryMedium cut(file, kDsfMedia);
  sacd_dsf_t cut_reader;
  ASSERT_TRUE(cut_reader.Open(cut.get()));
  cut_reader.SelectTrack(0, kTwoChannelArea);
  const Bytes all = ReadAll(cut_reader);
  // The second frame takes 3488 bytes of each channel from the second group. The third group is
  // missing altogether, so the frame ends in silence and no other follows.
  ASSERT_EQ(all.size(), 2 * 9408);
  EXPECT_TRUE(std::equal(all.begin(), all.begin() + 8192, sound.bytes.begin()));
  // Byte 4096 of the first channel is there, while its neighbour of the second channel, at 8193,
  // is lacking. At 16384 the third group would begin.
  EXPECT_EQ(all[8192], sound.bytes[8192]);
  EXPECT_EQ(all[8193], 0xAA);
  EXPECT_EQ(all[16384], 0xAA);
}

TEST(SacdDsf, RefusesDamagedHeaders) {
  const std::string good = MakeDsf(Counting(2, 4096));
  const struct {
    const char* what;
    // Counted from the file's beginning. The format chunk starts at 28, so its size stands at 32,
    // the channel type at 48 and the block size at 72.
    size_t position;
    std::string bytes;
  } cases[] = {
      {"other file", 0, "RIFF"},
      {"header size", 4, std::string("\x1D", 1)},
      {"format", 44, std::string("\x01", 1)},
      {"channel type 0", 48, std::string("\0", 1)},
      {"channel type 8", 48, std::string("\x08", 1)},
      {"no channels", 52, std::string("\0", 1)},
      {"7 channels", 52, std::string("\x07", 1)},
      {"bits", 60, std::string("\x10", 1)},
      {"endless samples", 64, std::string(8, '\xFF')},
      {"blocks of nothing", 72, std::string(4, '\0')},
      {"blocks of 4 GB", 72, std::string(4, '\xFF')},
      {"format chunk beyond the end", 32, std::string("\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x7F", 8)},
      {"format chunk of negative size", 32, std::string(8, '\xFF')},
  };
  // With a size of all bits set, the sum 28 + size wraps around to 27. The reader lands inside the
  // first headers and finds no "data" there.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::string file = good;
    file.replace(c.position, c.bytes.size(), c.bytes);
    MemoryMedium medium(file, kDsfMedia);
    EXPECT_FALSE(sacd_dsf_t().Open(medium.get()));
  }
}

}  // namespace
}  // namespace playcore
