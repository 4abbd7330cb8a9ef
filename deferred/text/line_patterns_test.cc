/*
 * Checks which parts of a line of lyric text the matchers take for a tag, for timed words and for
 * an LRC time, and which near misses they refuse.
 */
#include "deferred/text/line_patterns.h"

#include <gtest/gtest.h>

namespace lyric::internal {
namespace {

// In "[ti:a[ar:b[x:c]" the "x" doesn't count as a key, so "ar" is the last one and the value is
// "b[x:c".
TEST(LinePatterns, TagIsTheLastKeyBeforeTheClosingBracket) {
  const struct {
    std::wstring line;
    std::wstring key;  // none when it is no tag
    std::wstring value;
  } cases[] = {
      {L"[ti:Song]", L"ti", L"Song"},
      {L"\xFEFF[TI:a]b]", L"ti", L"a]b"},
      {L"[ti:a[ar:b[x:c]", L"ar", L"b[x:c"},
      {L"[0,500]<0,500,0>[id:]", L"id", L""},
      {L"[albums:a]", L"", L""},
      {L"[ti:a] ", L"", L""},
      {L"[ti]", L"", L""},
      {L"[id:a\rb]", L"", L""},
      {L"]", L"", L""},
      {L"[language:" + std::wstring(150'000, L'[') + L"]", L"language",
       std::wstring(150'000, L'[')},
  };
  for (const auto& c : cases) {
    std::optional<Tag> tag = MatchTag(c.line);
    // The line is cut to 50 characters because one case holds 150,000 brackets.
    ASSERT_EQ(tag.has_value(), !c.key.empty()) << c.line.substr(0, 50);
    if (!tag) continue;
    EXPECT_EQ(tag->key, c.key);
    EXPECT_EQ(tag->value, c.value);
  }
}

// A mark without text behind it gives no word. A duration that is negative, malformed or too large
// for an int becomes 0, while an offset that is too large becomes INT_MAX.
TEST(LinePatterns, KrcWords) {
  const struct {
    const wchar_t* line;
    std::vector<std::pair<int, int>> times;  // offset and duration
  } cases[] = {
      {L"[0,9]<0,500,0>a<500,20,1>b", {{0, 500}, {500, 20}}},
      {L"<0,-20,0>a<5,--7,0>b<6,99999999999,0>c", {{0, 0}, {5, 0}, {6, 0}}},
      {L"<100,50,0><200,50,0>b", {{200, 50}}},
      {L"<<1,2,3>a>b <1,2>c <1 ,2,3>d <1,,3>e", {{1, 2}}},
      {L"<99999999999,1,0>a", {{INT_MAX, 1}}},
  };
  for (const auto& c : cases) {
    std::vector<std::pair<int, int>> times;
    for (const LyricWord& word : FindWords(c.line)) times.emplace_back(word.offset, word.duration);
    EXPECT_EQ(times, c.times);
  }
  EXPECT_EQ(FindWords(L"<1,2,3>a>b <")[0].text, L"a>b ");
  EXPECT_EQ(FindWords(L"<1,2,3>a")[0].extra, 3);
}

// The digits behind the point are hundredths, so "[01:02.5]" is 62,000 + 5 * 10 ms. Of several
// times the last one counts, but three digits make no time: "[00:02.123]" stays in the text.
TEST(LinePatterns, LrcLines) {
  const struct {
    const wchar_t* line;
    int start;  // -1 when it is none
    const wchar_t* text;
  } cases[] = {
      {L"[01:02.5]a", 62'050, L"a"},
      {L"[00:01.00][100:03.50]", 6'003'500, L""},
      {L"[00:01.00][00:02.123]a", 1000, L"[00:02.123]a"},
      {L"[00:01.123]a", -1, L""},
      {L" [00:01.00]a", -1, L""},
      {L"[1000:01.00]a", -1, L""},
      {L"[00:01]a", -1, L""},
  };
  for (const auto& c : cases) {
    std::optional<LrcLine> line = MatchLrcLine(c.line);
    EXPECT_EQ(line ? line->start : -1, c.start);
    EXPECT_EQ(line ? line->text : L"", c.text);
  }
}

}  // namespace
}  // namespace lyric::internal
