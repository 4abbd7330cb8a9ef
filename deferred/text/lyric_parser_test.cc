/*
 * Runs whole lyrics through the parser and checks the times, tags and text that come out. Most
 * tests write plain KRC text, which is encoded first so that it takes the same way as a lyric from
 * the service. Those that need real files share a fixture with a temporary folder. Times are
 * compared as flat lists of numbers, the line's own two first.
 */
#include "deferred/text/lyric_parser.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>

#include "deferred/text/lyric_text.h"
#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"

namespace lyric::internal {
namespace {

// Start, duration, and of each word offset and duration.
std::vector<int> Times(const LyricLine& line) {
  std::vector<int> times = {line.start, line.duration};
  for (const LyricWord& word : line.words) {
    times.push_back(word.offset);
    times.push_back(word.duration);
  }
  return times;
}

// A text longer than kLongestKrcText encodes to an empty payload, so the load fails.
bool Load(const std::string& text, LyricParser* parser) {
  return parser->LoadKrcData(EncodeKrcPayload(text));
}

// The line break at the end lets the timed lines follow directly.
std::string LanguageTag(const std::string& json) {
  return "[language:" + base::Base64Encode(json) + "]\n";
}

// Each test gets a folder of its own, which is deleted with all its contents afterwards.
class LyricParserFiles : public testing::Test {
 protected:
  LyricParserFiles() {
    std::string folder = (std::filesystem::temp_directory_path() / "parser-XXXXXX").string();
    // mkdtemp writes the final name over the X's, so it needs a string that can be changed.
    folder_ = base::FilePath::FromUTF8(mkdtemp(folder.data()));
  }
  ~LyricParserFiles() override { base::DeleteFile(folder_, true); }
  base::FilePath folder_;
};

// In the third case 600 + 401 passes 1000, so "b" loses its duration. The end still stands at 500,
// and "c" keeps its times although it begins before "b". In the last case the sum is beyond an
// int; wrapped round, it could seem to fit into 9 ms.
TEST(LyricParser, WordsFollowEachOtherAndEndWithTheLine) {
  const struct {
    const char* line;
    std::vector<int> times;
  } cases[] = {
      {"[5, 1000]<0,500,0>a<500,500,0>b", {5, 1000, 0, 500, 500, 500}},
      {"[0,1000]<0,500,0>a<300,200,0>b<500,1,0>c", {0, 1000, 0, 500, 500, 0, 500, 1}},
      {"[0,1000]<0,500,0>a<600,401,0>b<500,500,0>c", {0, 1000, 0, 500, 600, 0, 500, 500}},
      {"[0,9]<2147483647,2147483647,0>a", {0, 9, 2147483647, 0}},
  };
  for (const auto& c : cases) {
    LyricParser parser;
    ASSERT_TRUE(Load(c.line, &parser));
    EXPECT_EQ(Times(parser.lines()[0]), c.times) << c.line;
  }
}

// The unknown line and the empty one vanish. The line with two times is stored once for each, both
// with the full text, and so is written twice.
TEST(LyricParser, WritesWhatItRead) {
  LyricParser parser;
  ASSERT_TRUE(
      Load("\xEF\xBB\xBF[TI:Song]\r\n[offset: -500]\r\n[total:12ab]\r\n[al:x]\r\nnoise\r\n\r\n"
           "[0,9]<0,9,5>歌\r\n[0,1][2,3]<0,1,0>twice",
           &parser));
  parser.tags().SetId(255);
  EXPECT_EQ(
      base::WideToUTF8(parser.BuildText()),
      "[id:$000000FF]\r\n[ar:]\r\n[ti:Song]\r\n[by:]\r\n[hash:]\r\n[al:x]\r\n[sign:]\r\n[qq:]\r\n"
      "[total:12]\r\n[offset:-500]\r\n[language:" +
          base::Base64Encode(R"({"content":[],"version":1})") +
          "]\r\n[0,9]<0,9,5>歌\r\n[0,1][2,3]<0,1,0>twice\r\n[0,1][2,3]<0,1,0>twice\r\n");
}

// Where a word is missing, the first line of the first entry has its times already when the
// second, with two words against one, stops the alignment. The other entry would match but isn't
// reached, and all its times stay 0. An entry with a line missing is removed as a whole.
TEST(LyricParser, OtherLanguagesTakeTheTimesOfTheLines) {
  const std::string lines = "[0,10]<0,5,0>a<5,5,0>b\n[10,20]<0,7,0>c\n";
  auto entry = [](const std::string& head, const std::string& lines) {
    return "{" + head + ",\"lyricContent\":" + lines + "}";
  };
  const std::string by_word = "\"type\":0";
  // A language outside 0 to 2; it is expected to be read as 2.
  const std::string by_line = "\"type\":1,\"language\":9";
  const struct {
    const char* what;
    std::string entries;
    // Entries by line leave the times of their words at 0, and an empty line has no words to list:
    // {10, 20}.
    std::vector<std::vector<int>> times;  // of all lines of all entries
  } cases[] = {
      {"word by word",
       entry(by_word, R"([["A","B"],["C"]])"),
       {{0, 10, 0, 5, 5, 5}, {10, 20, 0, 7}}},
      {"line by line", entry(by_line, R"([["A"],[]])"), {{0, 10, 0, 0}, {10, 20}}},
      {"a line is missing",
       entry(by_word, R"([["A","B"]])") + "," + entry(by_line, R"([["A"]])"),
       {}},
      {"a word is missing: that line and all behind have no times",
       entry(by_word, R"([["A","B"],["C","D"]])") + "," + entry(by_word, R"([["A","B"],["C"]])"),
       {{0, 10, 0, 5, 5, 5}, {0, 0, 0, 0, 0, 0}, {0, 0, 0, 0, 0, 0}, {0, 0, 0, 0}}},
      {"no language, no type, no lines, no object",
       entry("\"type\":1", "[[],[]]") + "," + entry("\"x\":1", "[[],[]]") + ",{\"type\":0},7",
       {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    LyricParser parser;
    ASSERT_TRUE(
        Load(LanguageTag(R"({"version":1,"content":[)" + c.entries + "]}") + lines, &parser));
    std::vector<std::vector<int>> times;
    for (const LanguageEntry& entry : parser.language_entries()) {
      EXPECT_EQ(entry.language, entry.type == LanguageEntry::kByLine ? 2 : 0);
      for (const LyricLine& line : entry.lines) times.push_back(Times(line));
    }
    EXPECT_EQ(times, c.times);
  }
  LyricParser parser;
  // The entries of the first case once more: with version 0 none is accepted, but the lyric itself
  // still loads.
  ASSERT_TRUE(
      Load(LanguageTag(R"({"version":0,"content":[)" + cases[0].entries + "]}") + lines, &parser));
  EXPECT_TRUE(parser.language_entries().empty());
}

TEST_F(LyricParserFiles, ReadsLrcLines) {
  // The mixed case shows that the extension is compared without regard to it.
  base::FilePath path = folder_.Append(L"a.Lrc");
  ASSERT_TRUE(
      base::ReplaceFile(path, "[ti:T]\r\n[00:01.00]a\r\nnoise\r\n[00:03.50]b\r\n[00:02.00]"));
  LyricParser parser;
  ASSERT_TRUE(parser.LoadFile(path));
  EXPECT_EQ(parser.tags().ti, L"T");
  ASSERT_EQ(parser.lines().size(), 3u);
  EXPECT_EQ(Times(parser.lines()[0]), (std::vector{1000, 2500, 0, 2500}));
  // The next line starts earlier, at 2000, and 2000 - 3500 is -1500.
  EXPECT_EQ(Times(parser.lines()[1]), (std::vector{3500, -1500, 0, -1500}));
  // Without text there is no word, and the last line gets the fixed 10 seconds.
  EXPECT_EQ(Times(parser.lines()[2]), (std::vector{2000, 10'000}));
  EXPECT_FALSE(parser.LoadFile(folder_.Append(L"a.txt")));
}

TEST_F(LyricParserFiles, ReadsOnlyTheFirstTagsOfAKrcFile) {
  LyricParser lyric;
  // The saved file does contain a timed line, so that the empty lines() below come from the
  // reading, not from the file.
  ASSERT_TRUE(Load("[id:7]\n[0,9]<0,9,0>a", &lyric));
  base::FilePath path = folder_.Append(L"a.krc");
  ASSERT_TRUE(lyric.SaveAs(path));
  LyricParser parser;
  ASSERT_TRUE(parser.LoadFile(path));
  EXPECT_EQ(ParseIdTag(parser.tags().id), 7);
  EXPECT_TRUE(parser.lines().empty());
}

// It could be written, but never be read again.
TEST_F(LyricParserFiles, TooLongALyricIsNotSaved) {
  base::FilePath path = folder_.Append(L"a.krc");
  ASSERT_TRUE(base::ReplaceFile(path, "old"));
  LyricParser parser;
  // With "[ti:" and "]" this is exactly kLongestKrcText and can be loaded. Saving adds the
  // byte-order mark and the other tags, which makes it too long.
  ASSERT_TRUE(Load("[ti:" + std::string(kLongestKrcText - 5, 'a') + "]", &parser));
  EXPECT_FALSE(parser.SaveAs(path));
  std::string contents;
  EXPECT_TRUE(base::ReadFileToString(path, &contents));
  EXPECT_EQ(contents, "old");
}

// With a "$" anywhere the digits are hexadecimal, otherwise decimal: "$$ff$" is 255 and " 12x" is
// 12.
TEST(LyricParser, Ids) {
  const struct {
    const wchar_t* text;
    int id;
  } cases[] = {{L"$000004D2", 1234}, {L"$$ff$", 255}, {L"1234", 1234}, {L" 12x", 12},
               {L"$FFFFFFFE", -2},   {L"", 0},        {L"$", 0},       {L"x", 0}};
  for (const auto& c : cases) EXPECT_EQ(ParseIdTag(c.text), c.id) << base::WideToUTF8(c.text);
}

}  // namespace
}  // namespace lyric::internal
