/*
 * Checks how plain text is decoded by its mark, and that KRC payloads survive the way there and
 * back up to the longest text.
 */
#include "deferred/text/lyric_text.h"

#include <gtest/gtest.h>

#include "platform/base/numbers.h"

namespace lyric::internal {
namespace {

TEST(LyricText, EncodingFollowsTheMark) {
  const struct {
    std::string_view bytes;
    const wchar_t* text;
  } cases[] = {
      {"\xEF\xBB\xBF歌", L"歌"},
      {{"\xFF\xFE\x4C\x6B\x61", 5}, L"歌"},  // the last byte is half a unit
      {"歌曲", L"歌曲"},
      {"\xB8\xE8\xB4\xCA", L"歌词"},
      {"\xEF\xBB\xBF", L""},
      {"abc", L""},
  };
  for (const auto& c : cases) EXPECT_EQ(DecodeLyricText(c.bytes), c.text) << c.bytes;
}

TEST(KrcPayload, GivesBackAllTextThatFits) {
  std::string random(kLongestKrcText, '\0');
  // Random bytes hardly compress, so this also tries a payload about as long as its text.
  base::RandBytes(random.data(), random.size());
  for (const std::string& text : {std::string("a"), std::string("short"), random}) {
    std::string payload = EncodeKrcPayload(text);
    EXPECT_TRUE(payload.starts_with("krc1"));
    // The fourth byte may have any value.
    payload[3] = 'x';
    EXPECT_TRUE(DecodeKrcPayload(payload) == text) << text.size();
    // The zlib stream now lacks the end of its checksum, so nothing is given back.
    payload.pop_back();
    EXPECT_EQ(DecodeKrcPayload(payload), "");
  }
  EXPECT_EQ(EncodeKrcPayload(random + "a"), "");
}

}  // namespace
}  // namespace lyric::internal
