/*
 * Builds ID3 tags in memory, reads them back through LoadDsdTag() and ReadDsdTag() and compares
 * the texts. Frame() makes one frame, Id3() puts the tag's header before a run of frames, and
 * Read() passes the finished bytes through a MemoryMedium. Damaged tags are made by changing a
 * byte or by cutting the tag short.
 */
#include "playcore/formats/dsd/files/dsd_tag.h"

#include <gtest/gtest.h>

#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/formats/dsd/testing/memory_medium.h"

namespace playcore {
namespace {

std::string Synchsafe(size_t size) {
  std::string bytes;
  // Highest 7 bits first: 201 becomes 0, 0, 1, 73.
  for (int shift = 21; shift >= 0; shift -= 7) bytes += static_cast<char>(size >> shift & 127);
  return bytes;
}

std::string Frame(int version, const char* id, const std::string& text) {
  // The size counts the encoding byte too, which is the last of the three zeros below; the other
  // two are the frame's flags.
  const size_t size = text.size() + 1;
  return id + (version >= 4 ? Synchsafe(size) : BigEndian(size, 4)) + std::string(3, '\0') + text;
}

std::string Id3(int version, const std::string& frames, bool extended = false) {
  std::string more;
  // Its size counts itself from version 4 on.
  if (extended) more = (version >= 4 ? Synchsafe(10) : BigEndian(6, 4)) + std::string(6, '\0');
  return "ID3" + std::string(1, version) + '\0' + (extended ? '\x40' : '\0') +
         Synchsafe(more.size() + frames.size()) + more + frames;
}

SacdTrackInfo Read(const std::string& file) {
  MemoryMedium medium(file, kDsfMedia);
  SacdTrackInfo info;
  // The limit is the size of the file, so a tag that claims more than that isn't loaded.
  ReadDsdTag(LoadDsdTag(medium.get(), file.size()), &info);
  return info;
}

TEST(DsdTag, ReadsTheTextsOfAllVersions) {
  for (int version : {3, 4}) {
    for (bool extended : {false, true}) {
      SCOPED_TRACE(testing::Message() << version << " " << extended);
      // The large frame stands first, so its size must be read correctly for the others to be
      // found. The album's size of 201 ends in the byte 0xC9 before version 4; taken as synchsafe
      // it would shrink to 73.
      const SacdTrackInfo info = Read(
          Id3(version,
              Frame(version, "APIC", std::string(100'000, 'x')) + Frame(version, "TIT2", "Song") +
                  Frame(version, "TPE1", "Singer") + Frame(version, "TALB", std::string(200, 'a')),
              extended));
      EXPECT_EQ(info.title, "Song");
      EXPECT_EQ(info.artist, "Singer");
      EXPECT_EQ(info.album, std::string(200, 'a'));
    }
  }

  // 3 + 125 bytes are the 128 of an ID3v1 tag. The spaces that fill up its 30-byte fields stay in
  // the texts.
  std::string old = "TAG" + std::string(125, ' ');
  old.replace(3, 4, "Song").replace(33, 6, "Singer").replace(63, 5, "Album");
  const SacdTrackInfo info = Read(old);
  EXPECT_EQ(info.title, "Song" + std::string(26, ' '));
  EXPECT_EQ(info.artist, "Singer" + std::string(24, ' '));
  EXPECT_EQ(info.album, "Album" + std::string(25, ' '));
}

TEST(DsdTag, OtherTextsOnlyStandInForTheNames) {
  const auto frames = [](std::initializer_list<std::pair<const char*, const char*>> texts) {
    std::string all;
    for (const auto& [id, text] : texts) all += Frame(3, id, text);
    return Id3(3, all);
  };
  // TIT1 comes before TIT2 in the tag and still gives way to it.
  SacdTrackInfo info = Read(frames({{"TIT1", "Group"},
                                    {"TIT2", "Song"},
                                    {"TIT3", "Subtitle"},
                                    {"TPE1", "Singer"},
                                    {"TOPE", "Original"},
                                    {"TALB", "Album"},
                                    {"TOAL", "Original"}}));
  EXPECT_EQ(info.title + info.artist + info.album, "SongSingerAlbum");
  info = Read(frames({{"TIT3", "Subtitle"}, {"TOPE", "Original"}, {"TOAL", "Old"}}));
  EXPECT_EQ(info.title + info.artist + info.album, "SubtitleOriginalOld");
}

TEST(DsdTag, TurnsUtf16IntoUtf8AndKeepsOtherBytes) {
  // A byte order mark counts even with encoding 0; only the fourth case leans on encoding 2.
  // UTF-16 text ends at its first 0, so the x behind it is dropped.
  const struct {
    std::string text;
    std::string expected;
    char encoding = 0;
  } cases[] = {
      {std::string("\xFF\xFE\xF3\x97\x50\x4E\0\0x\0", 10), "\u97F3\u4E50"},
      {std::string("\xFF\xFE\x3C\xD8\xB5\xDF", 6), "\U0001F3B5"},
      {std::string("\xFE\xFF\x97\xF3\x4E\x50\0\0", 8), "\u97F3\u4E50"},
      {std::string("\x97\xF3\x4E\x50\0\0", 6), "\u97F3\u4E50", 2},
      {"\xFF\xFE", ""},
      {"\xD2\xF4\xC0\xD6", "\xD2\xF4\xC0\xD6"},
  };
  for (const auto& c : cases) {
    std::string frame = Frame(3, "TIT2", c.text);
    // The encoding is the first byte behind the frame's 10-byte header.
    frame[10] = c.encoding;
    EXPECT_EQ(Read(Id3(3, frame)).title, c.expected);
  }
}

TEST(DsdTag, StopsWhereATagIsDamaged) {
  const std::string title = Frame(3, "TIT2", "Song");
  std::string too_long = Frame(3, "TPE1", "Singer");
  // Now the frame claims more than two billion bytes, and the walk ends before it.
  too_long[4] = '\x7F';
  EXPECT_EQ(Read(Id3(3, title + too_long)).title, "Song");
  EXPECT_EQ(Read(Id3(3, title + too_long)).artist, "");
  EXPECT_EQ(Read(Id3(3, title + "TPE1")).title, "Song");

  std::string beyond_the_end = Id3(3, title);
  // This is the highest byte of the tag's size: 127 << 21 is over 266 million, far above the
  // limit.
  beyond_the_end[6] = '\x7F';
  // The others fail at different points: version 1 in the parser, the two shortest when the first
  // ten bytes are read, and the last because the 118 bytes it would still need are more than the
  // limit of 23.
  for (const std::string& file : {beyond_the_end, Id3(1, title), std::string("ID3"), std::string(),
                                  std::string("TAG") + std::string(20, 'x')}) {
    EXPECT_EQ(Read(file).title, "");
  }
}

}  // namespace
}  // namespace playcore
