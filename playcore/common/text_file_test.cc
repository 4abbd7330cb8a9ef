/*
 * Writes short byte strings to a file one after the other and compares what ReadTextFile makes of
 * them.
 */
#include "playcore/common/text_file.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <string_view>

#include "platform/base/files.h"

namespace playcore {
namespace {

using namespace std::string_view_literals;

TEST(TextFile, KnowsItsEncoding) {
  // The sv literals keep zeros inside the text, and the marks stand apart because \xBF would
  // swallow the hex digits of "abc". In "a\0\r\0\n\0" the first zero is at the odd index 1 and
  // more text follows, hence UTF-16; in "abc\0\0\0" it is at 3, but only zeros follow. The cut
  // character is left out of the UTF-8 check, yet still decoded, hence the two U+FFFD.
  const struct {
    const char* what;
    std::string_view bytes;
    const wchar_t* text;
  } cases[] = {
      {"UTF-8 with a mark",
       "\xEF\xBB\xBF"
       "abc"sv,
       L"abc"},
      {"UTF-8 with a mark and a zero",
       "\xEF\xBB\xBF"
       "ab\0cd"sv,
       L"ab"},
      {"UTF-8 without one", "\xE9\x9F\xB3\xE4\xB9\x90"sv, L"音乐"},
      {"a character of four bytes", "a\xF0\x9F\x8E\xB5z"sv, L"a\U0001F3B5z"},
      {"cut in its last character", "\xE9\x9F\xB3\xE4\xB9"sv, L"音\uFFFD\uFFFD"},
      {"code page 936", "\xD2\xF4\xC0\xD6"sv, L"音乐"},
      {"UTF-16 with a mark", "\xFF\xFE\xF3\x97\x50\x4E"sv, L"音乐"},
      {"UTF-16 without one", "a\0\r\0\n\0"sv, L"a\r\n"},
      {"UTF-16 with half a unit at the end",
       "\xFF\xFE"
       "a\0b"sv,
       L"a"},
      {"narrow text filled up with zeros", "abc\0\0\0"sv, L"abc"},
      {"too short", "ab"sv, L""},
  };
  base::FilePath path = base::FilePath::FromUTF8(getenv("XDG_RUNTIME_DIR")).Append(L"text");
  for (const auto& c : cases) {
    ASSERT_TRUE(base::ReplaceFile(path, c.bytes));
    EXPECT_EQ(ReadTextFile(path), c.text) << c.what;
  }
  // `path` is a plain file, so nothing can be opened below it.
  EXPECT_EQ(ReadTextFile(path.Append(L"missing")), L"");
}

}  // namespace
}  // namespace playcore
