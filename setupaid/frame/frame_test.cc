#include <gtest/gtest.h>

#include "setupaid/frame/installer_stack.h"
#include "setupaid/frame/text_conversions.h"

namespace setupaid {
namespace {

TEST(InstallerParseInt, ReadsThreeRadixesAndWraps) {
  const std::pair<const wchar_t*, int> cases[] = {
      {L"0x1F", 31}, {L"0Xfg", 15},       {L"017", 15},       {L"0178", 15},
      {L"09", 9},    {L"-12abc", -12},    {L"-017", -17},     {L"", 0},
      {L" 1", 0},    {L"0xFFFFFFFF", -1}, {L"4294967298", 2}, {L"-2147483648", INT32_MIN},
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(InstallerParseInt(text), value) << text;
}

TEST(TextConversions, WorkOnUtf8) {
  EXPECT_EQ(UrlEncodeAnsi(L"aZ9-._~ !*'()+中"), L"aZ9-._~+%21%2A%27%28%29%2B%E4%B8%AD");
  EXPECT_EQ(Md5Hex(L"中文"), L"A7BAC2239FCDCB3A067903D8077C4A07");
}

}  // namespace
}  // namespace setupaid
