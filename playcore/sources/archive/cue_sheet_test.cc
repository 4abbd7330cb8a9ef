/*
 * Parses short sheets from memory and checks the times of the tracks, the values that they
 * inherit, the decoding of text and the limits on size. Most tests go through Parse, and the
 * decoding test compares it with the constructor that reads a file.
 */
#include "playcore/sources/archive/cue_sheet.h"

#include <gtest/gtest.h>

#include "tests/support/media.h"

namespace playcore {
namespace {

std::vector<CueTrack> Parse(const std::string& text) {
  // Starts with a stale track, so a sheet without tracks passes only if ParseLines replaces what
  // the vector held.
  std::vector<CueTrack> tracks(1);
  CueSheet(text.data(), text.size()).ParseLines(tracks);
  return tracks;
}

std::string Repeat(const std::string& text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

TEST(CueSheet, CutsTheAudioIntoTracks) {
  using Times = std::vector<std::pair<int64_t, int64_t>>;
  // An end of -1 marks an open track. In the pause case track 2 gets its index 1 only in file b,
  // so its time says nothing about the end of track 1 in file a. "1x:02:y" keeps just its two
  // seconds, 2000 ms.
  const struct {
    const char* what;
    const char* sheet;
    Times times;
  } cases[] = {
      {"the last track is open",
       "FILE a\r\nTRACK 01 AUDIO\r\n\tINDEX 01 00:00:00\r\nTRACK 02\r\nINDEX 01 03:25:50",
       {{0, 205'666}, {205'666, -1}}},
      {"so is the last track of each file",
       "FILE a\nTRACK 1\nINDEX 1 0:0:0\nTRACK 2\nINDEX 1 1:0:0\n"
       "FILE b\nTRACK 3\nINDEX 1 0:2:0\nFILE c\nTRACK 4\nINDEX 1 0:0:0",
       {{0, 60'000}, {60'000, -1}, {2000, -1}, {0, -1}}},
      {"a pause that ends the file before",
       "FILE a\nTRACK 1\nINDEX 1 0:0:0\nTRACK 2\nINDEX 0 1:0:0\nFILE b\nINDEX 1 0:0:0",
       {{0, -1}, {0, -1}}},
      {"a single track is open", "FILE a\nTRACK 1\nINDEX 1 00:00:00\n", {{0, -1}}},
      {"only index 1 counts",
       "FILE a\nTRACK 1\nINDEX 01 0:1:0\nTRACK 2\nINDEX 00 0:5:0\nINDEX 01 0:7:0\nINDEX 02 0:9:0",
       {{1000, 7000}, {7000, -1}}},
      {"no index before a file", "TRACK 1\nINDEX 01 00:10:00\n", {{0, -1}}},
      {"parts that are no numbers", "FILE a\nTRACK 1\nINDEX 01 1x:02:y\n", {{2000, -1}}},
      {"missing parts", "FILE a\nTRACK 1\nINDEX 01 2\n", {{120'000, -1}}},
      {"lower case", "FILE a\ntrack 1\nindex 01 00:10:00\n", {}},
      {"REM counts once", "FILE a\nREM TRACK 1\nREM REM TRACK 2\n", {{0, -1}}},
      {"empty", "", {}},
  };
  for (const auto& c : cases) {
    Times times;
    for (const CueTrack& track : Parse(c.sheet)) times.emplace_back(track.start, track.end);
    EXPECT_EQ(times, c.times) << c.what;
  }
}

TEST(CueSheet, TracksHaveTheAlbumsValuesUntilTheyNameTheirOwn) {
  // A genre is one word, quote included. "DATE soon" sets 0 and doesn't fall back on the album's
  // 1999.
  const std::vector<CueTrack> tracks = Parse(
      "REM GENRE \"Hard Rock\"\nREM DATE 1999-05\nPERFORMER \" Band \" live\nTITLE The Album \r\n"
      "FILE \"one.wav\" WAVE\nTRACK 01 AUDIO\nREM COMMENT TITLE no\n"
      "FILE \"two.wav\" WAVE\nTRACK 07 AUDIO\nTITLE \"Open\nGENRE Pop music\nDATE soon\n");
  ASSERT_EQ(tracks.size(), 2u);
  const auto values = [](const CueTrack& t) {
    return std::tuple(t.file, t.title, t.performer, t.genre, t.number, t.date);
  };
  EXPECT_EQ(values(tracks[0]), std::tuple(L"one.wav", L"The Album", L"Band", L"\"Hard", 1, 1999));
  EXPECT_EQ(values(tracks[1]), std::tuple(L"two.wav", L"Open", L"Band", L"Pop", 7, 0));
}

TEST(CueSheet, DecodesBytesAsAFile) {
  // The same character in UTF-8 behind a byte order mark, and in GBK.
  for (const char* sheet : {"\xEF\xBB\xBFTITLE \xE6\xAD\x8C\nTRACK 1", "TITLE \xB8\xE8\nTRACK 1"}) {
    std::vector<CueTrack> from_file;
    CueSheet(base::FilePath::FromUTF8(test::WriteFile("a.cue", sheet))).ParseLines(from_file);
    EXPECT_EQ(from_file.at(0).title, L"歌");
    EXPECT_EQ(Parse(sheet).at(0).title, L"歌");
  }
  // A directory can't be read as a file.
  EXPECT_EQ(CueSheet(base::FilePath(L"/")).TextLength(), 0u);
}

TEST(CueSheet, BoundsWhatASmallSheetCosts) {
  // Uncut, the title would be copied into 999 tracks, about 500 million characters; cut, it makes
  // 999,000. The last sheet is 8 bytes over the size limit, so even the track at its front is
  // lost.
  const std::string title = "TITLE " + std::string(500'000, 't') + "\n";
  const std::vector<CueTrack> tracks = Parse(title + Repeat("TRACK 1\n", 999));
  ASSERT_EQ(tracks.size(), 999u);
  EXPECT_EQ(tracks.back().title.size(), 1000u);
  EXPECT_TRUE(Parse(title + Repeat("TRACK 1\n", 1000)).empty());
  EXPECT_TRUE(Parse("TRACK 1\n" + std::string(1 << 20, '\n')).empty());
}

}  // namespace
}  // namespace playcore
