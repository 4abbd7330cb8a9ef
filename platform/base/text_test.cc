// Text, encodings and numbers.
#include <gtest/gtest.h>

#include "platform/base/encodings.h"
#include "platform/base/md5.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "platform/base/utf16.h"

namespace base {
namespace {

// The 5000 characters are there so that no small fixed buffer will do. 1LL << 40 is 1099511627776.
TEST(Strings, FormatsLongAndWideText) {
  EXPECT_EQ(StringPrintf("%s-%lld", std::string(5000, 'x').c_str(), 1LL << 40),
            std::string(5000, 'x') + "-1099511627776");
  EXPECT_EQ(StringPrintf(L"%ls|%04d", L"\u5F20\U0001F3B5", 7), L"\u5F20\U0001F3B5|0007");
  // vswprintf reports a short buffer only as a failure, without the length needed, so long wide
  // text is a case of its own.
  EXPECT_EQ(StringPrintf(L"%ls", std::wstring(5000, L'\u5F20').c_str()).size(), 5000u);
}

TEST(Strings, SplitsTrimsAndMatches) {
  EXPECT_TRUE(SplitString(std::string_view(), ',').empty());
  // Two separators make three pieces, and the empty ones at both ends count; only an empty text
  // has no pieces at all.
  EXPECT_EQ(SplitString(std::string_view(",a,"), ','), (std::vector<std::string>{"", "a", ""}));
  EXPECT_EQ(TrimWhitespace(std::wstring_view(L" \t\u3000a b\r\n")), L"a b");
  EXPECT_EQ(TrimString(std::string_view("$12$"), "$"), "12");
  EXPECT_EQ(TrimWhitespace(std::string_view(" \n")), "");
  // U+00C4 has a lower case too, but lies outside ASCII and must stay.
  EXPECT_EQ(ToLowerASCII(std::wstring_view(L"\u00C4B")), L"\u00C4b");
  // Case is ignored and the pattern must cover the whole text. In "aXbXc" the star has to take
  // "Xb": if x settled for the first X, the single ? would face "bXc".
  const struct {
    const wchar_t* text;
    const wchar_t* pattern;
    bool matches;
  } cases[] = {
      {L"a.KRC", L"*.krc", true}, {L"a.krcx", L"*.krc", false}, {L"aXbXc", L"a*x?", true},
      {L"", L"*", true},          {L"", L"?", false},           {L"abab", L"*ab", true},
  };
  for (const auto& c : cases) EXPECT_EQ(MatchesPattern(c.text, c.pattern), c.matches) << c.pattern;
}

TEST(Encodings, ConvertsEveryPlaneBothWays) {
  // One character for each length of UTF-8, 1 to 4 bytes; the last one also takes two units in
  // UTF-16.
  const std::wstring wide = L"a\u00E9\u5F20\U0001F3B5";
  const std::string utf8 = "a\xC3\xA9\xE5\xBC\xA0\xF0\x9F\x8E\xB5";
  const std::u16string utf16 = u"a\u00E9\u5F20\U0001F3B5";
  EXPECT_EQ(UTF8ToWide(utf8), wide);
  EXPECT_EQ(WideToUTF8(wide), utf8);
  EXPECT_EQ(WideToUTF16(wide), utf16);
  EXPECT_EQ(UTF16ToWide(utf16), wide);
  // The count is needed because the text holds zeros, at the first of which a plain literal would
  // end. U+1F3B5 is the pair D83C DFB5, low bytes first.
  const std::string bytes("a\0\xE9\0\x20\x5F\x3C\xD8\xB5\xDF", 10);
  EXPECT_EQ(WideToUTF16LE(wide), bytes);
  EXPECT_EQ(UTF16LEToWide(bytes), wide);
  // Nine bytes are four units and an odd byte: the byte is dropped, and D83C without its partner
  // becomes U+FFFD.
  EXPECT_EQ(UTF16LEToWide(bytes.substr(0, 9)), L"a\u00E9\u5F20\uFFFD");  // cut inside a pair
}

TEST(Encodings, ABadByteDoesNotFailTheText) {
  EXPECT_EQ(UTF8ToWide("a\xFFz"), L"a\uFFFDz");
  EXPECT_EQ(UTF8ToWide("\xE5\xBC"), L"\uFFFD\uFFFD");
  EXPECT_EQ(UTF8ToWide("\xC0\x80"), L"\uFFFD\uFFFD");        // too long a form
  // Only the first character is checked, so the number of replacements is left open here.
  EXPECT_EQ(UTF8ToWide("\xED\xA0\x80").front(), L'\uFFFD');  // half a pair
  EXPECT_EQ(UTF16ToWide(std::u16string{u'a', 0xD800, u'z'}), L"a\uFFFDz");
  // Octal, since in "\xFFb" the b would be read as another hex digit.
  EXPECT_EQ(SysMultiByteToWide("a\377b", 936), L"a\uFFFDb");
}

TEST(Encodings, KnowsCodePagesByNumber) {
  const std::string gbk = "\xD5\xC5\xB1\xED";
  EXPECT_EQ(SysMultiByteToWide(gbk, 936), L"\u5F20\u8868");
  EXPECT_EQ(SysWideToMultiByte(L"\u5F20\u8868", 936), gbk);
  // One character gives one question mark, though it would be two units in UTF-16.
  EXPECT_EQ(SysWideToMultiByte(L"a\U0001F3B5b", 936), "a?b");
  EXPECT_EQ(SysMultiByteToWide("a\xE9", 28591), L"a\u00E9");
  EXPECT_EQ(SysMultiByteToWide("a\xE9", 20127), L"a\uFFFD");
  // The same function takes both: these bytes are no valid UTF-8 and are read as GBK, those on the
  // next line are valid and read as UTF-8.
  EXPECT_EQ(SysNativeMBToWide(gbk), L"\u5F20\u8868");
  EXPECT_EQ(SysNativeMBToWide("\xE5\xBC\xA0"), L"\u5F20");
}

TEST(Numbers, TakeWholeTextsOnlyAndKeepWhatWasRead) {
  const struct {
    const char* text;
    bool whole;
    int value;
  } cases[] = {
      {"12", true, 12},
      {"-2147483648", true, INT32_MIN},
      {"+7", true, 7},
      {"12ab", false, 12},
      {"2147483648", false, INT32_MAX},
      {"-9999999999", false, INT32_MIN},
      {"", false, 0},
      {"-", false, 0},
      {" 1", false, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    // No row expects 99, so a parser that leaves the value alone on failure is caught: even ""
    // must store 0, and a number too large the nearest limit.
    int value = 99;
    EXPECT_EQ(StringToInt(c.text, &value), c.whole);
    EXPECT_EQ(value, c.value);
  }
  int value;
  EXPECT_TRUE(HexStringToInt("000001F4", &value));
  EXPECT_EQ(value, 500);
  // All 32 bits are accepted and taken as signed: 0xFFFFFF9C is 2^32 - 100.
  EXPECT_TRUE(HexStringToInt("0xFFFFFF9C", &value));
  EXPECT_EQ(value, -100);
  EXPECT_FALSE(HexStringToInt("1G", &value));
  EXPECT_EQ(value, 1);
  unsigned natural;
  EXPECT_FALSE(StringToUint("-1", &natural));
}

TEST(Numbers, BytesAsText) {
  std::vector<uint8_t> bytes{9};
  EXPECT_FALSE(HexStringToBytes("", &bytes));
  EXPECT_FALSE(HexStringToBytes("ABC", &bytes));
  EXPECT_FALSE(HexStringToBytes("0x", &bytes));
  // The refused texts have left the single byte in place; the next call replaces it instead of
  // appending.
  EXPECT_EQ(bytes.size(), 1u);
  EXPECT_TRUE(HexStringToBytes("00fF", &bytes));
  EXPECT_EQ(HexEncode(bytes.data(), bytes.size()), "00FF");

  std::string out = "kept";
  // "YQ==" is the right form of "a". Each of these breaks it by padding, by white space or by text
  // behind the end.
  for (const char* wrong : {"YQ", "YQ=", "Y===", "YQ==\n", " YQ=", "YQ=a", "YQ==YQ=="}) {
    EXPECT_FALSE(Base64Decode(wrong, &out)) << wrong;
  }
  EXPECT_EQ(out, "kept");
  // Lengths 0 to 4 go through each kind of padding: two signs for "a", one for "ab", none for
  // "abc".
  for (std::string_view plain : {"", "a", "ab", "abc", "abcd"}) {
    EXPECT_TRUE(Base64Decode(Base64Encode(plain), &out));
    EXPECT_EQ(out, plain);
  }
  EXPECT_EQ(MD5String("abc"), "900150983cd24fb0d6963f7d28e17f72");
  // The byte E5 is no UTF-8 by itself and is still escaped as it stands.
  EXPECT_EQ(url::EncodeURIComponent("A z!'()*-._~\xE5&+"), "A%20z!'()*-._~%E5%26%2B");
}

}  // namespace
}  // namespace base
