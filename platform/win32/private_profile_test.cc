/*
 * Checks the INI functions against real files. All tests but the folder one start from bytes that
 * IniWith puts into test.ini, then compare the answers, or the bytes left behind, with what they
 * should be. The writing tests care as much for what stays as for what changes.
 */
#include "platform/win32/private_profile.h"

#include <gmock/gmock.h>

#include <thread>

#include "platform/base/files.h"
#include "tests/support/media.h"

namespace {

using testing::ElementsAre;

base::FilePath IniWith(const std::string& bytes) {
  return base::FilePath::FromUTF8(test::WriteFile("test.ini", bytes));
}

// Copies the units as they lie in memory, so the bytes match the little-endian mark only on a
// little-endian machine.
std::string Utf16(std::u16string_view text) {
  return "\xFF\xFE" + std::string(reinterpret_cast<const char*>(text.data()), text.size() * 2);
}

TEST(PrivateProfile, ReadsNamesInAnyCase) {
  // The first a=0 stands before any section and belongs to none. "A = x=y" splits at its first
  // equals sign, which leaves x=y as the value.
  const base::FilePath ini =
      IniWith("a=0\n [ One ] \r\n;b=comment\n A = x=y \n\nn=12 s\nn=13\nbare\n[Two]\nb=\n");
  EXPECT_EQ(GetPrivateProfileString(L"ONE", L"a", L"none", ini), L"x=y");
  // In [One], b stands only in a comment, so it is missing and the default comes back. In [Two] it
  // is there with nothing behind it, which gives an empty value instead.
  EXPECT_EQ(GetPrivateProfileString(L"one", L"b", L"none", ini), L"none");
  EXPECT_EQ(GetPrivateProfileString(L"two", L"b", L"none", ini), L"");
  EXPECT_EQ(GetPrivateProfileString(L"three", L"a", L"none", ini), L"none");
  EXPECT_EQ(GetPrivateProfileInt(L"one", L"n", 5, ini), 12);
  EXPECT_EQ(GetPrivateProfileInt(L"one", L"a", 5, ini), 0);
  EXPECT_EQ(GetPrivateProfileInt(L"one", L"m", 5, ini), 5);
  EXPECT_THAT(GetPrivateProfileSection(L"one", ini),
              ElementsAre(L"A = x=y", L"n=12 s", L"n=13", L"bare"));
  EXPECT_THAT(GetPrivateProfileSection(L"three", ini), ElementsAre());
  EXPECT_THAT(GetPrivateProfileSectionNames(ini), ElementsAre(L"One", L"Two"));
}

TEST(PrivateProfile, WritesOneLineAndLeavesTheRest) {
  // A new section takes the caller's spelling, while a header that is there keeps its own. A new
  // key goes behind the section's last line with text, before the blank one. In the UTF-16 case
  // U+0A41 and U+4E00 lie in the file as 41 0A 00 4E: the 0A 00 in the middle looks like a line
  // feed but belongs to two units, and a search by bytes would cut the line there.
  const struct {
    const char* what;
    std::string before, after;
  } cases[] = {
      {"empty", "", "[S]\nk=中\n"},
      {"replaced", "; c\r\n[s]\r\nK = 1\r\n x \n", "; c\r\n[s]\r\nk=中\r\n x \n"},
      {"added", "[s]\na=1\n\n[t]\nk=1", "[s]\na=1\nk=中\n\n[t]\nk=1"},
      {"no line end at the end", "[t]\nk=1", "[t]\nk=1\n[S]\nk=中\n"},
      {"UTF-8 with a mark", "\xEF\xBB\xBF[s]", "\xEF\xBB\xBF[s]\nk=中\n"},
      {"code page 936, with a bad byte", "[s]\na=\xCE\xC4\xFF\n",
       "[s]\na=\xCE\xC4\xFF\nk=\xD6\xD0\n"},
      {"UTF-16, with a line feed's bytes in other units", Utf16(u"[s]\r\nk=\u0A41\u4E00\u4E0A"),
       Utf16(u"[s]\r\nk=中\r\n")},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const base::FilePath ini = IniWith(c.before);
    EXPECT_TRUE(WritePrivateProfileString(L"S", L"k", L"中", ini));
    EXPECT_EQ(test::ReadFile(ini.AsUTF8()), c.after);
    EXPECT_EQ(GetPrivateProfileString(L"S", L"k", L"", ini), L"中");
  }
}

TEST(PrivateProfile, ReplacesASection) {
  const base::FilePath ini = IniWith("[a]\nx=1\ny=2\n\n[b]\nx=3\n");
  EXPECT_TRUE(WritePrivateProfileSection(L"A", {L"y=2", L"z=4", L"z=5"}, ini));
  EXPECT_EQ(test::ReadFile(ini.AsUTF8()), "[a]\ny=2\nz=4\nz=5\n\n[b]\nx=3\n");
}

TEST(PrivateProfile, RefusesTextThatWouldForgeLines) {
  const base::FilePath ini = IniWith("[s]\n");
  EXPECT_FALSE(WritePrivateProfileString(L"s", L"k", L"1\n[t]", ini));
  EXPECT_FALSE(WritePrivateProfileString(L"s", L"k", L"1\r", ini));
  EXPECT_FALSE(WritePrivateProfileString(L"s", L"k=1", L"2", ini));
  // Without its leading blank this key begins with a bracket, so its line could read back as a
  // section.
  EXPECT_FALSE(WritePrivateProfileString(L"s", L" [t]", L"2", ini));
  EXPECT_FALSE(WritePrivateProfileString(L"s]\n[t", L"k", L"2", ini));
  EXPECT_FALSE(WritePrivateProfileSection(L"s", {L"k=1", L"[t]"}, ini));
  EXPECT_EQ(test::ReadFile(ini.AsUTF8()), "[s]\n");
}

TEST(PrivateProfile, MakesAFileButNoFolder) {
  const auto folder = base::FilePath::FromUTF8(test::PathForMedia("folder"));
  EXPECT_FALSE(WritePrivateProfileString(L"s", L"k", L"1", folder.Append(L"new.ini")));
  ASSERT_TRUE(base::CreateDirectory(folder));
  EXPECT_TRUE(WritePrivateProfileString(L"s", L"k", L"1", folder.Append(L"new.ini")));
}

TEST(PrivateProfile, LosesNothingOfWritersAtTheSameTime) {
  const base::FilePath ini = IniWith("");
  {
    // The threads are joined when the vector goes at the end of this block, so the count below
    // comes after all eight writes. Had two writers started from the same old content, the later
    // one would have wiped out the other's line.
    std::vector<std::jthread> writers;
    for (int i = 0; i < 8; ++i) {
      writers.emplace_back(
          [&, i] { WritePrivateProfileString(L"s", std::to_wstring(i), L"", ini); });
    }
  }
  EXPECT_EQ(GetPrivateProfileSection(L"s", ini).size(), 8u);
}

}  // namespace
