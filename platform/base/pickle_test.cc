/*
 * Checks the layout of written values, the way back through an iterator, and the refusal of
 * lengths that the data can't fill. The first and last tests run through tables, and the trace
 * names the case that failed. The middle one mixes kinds of values in one pickle, so padding
 * skipped wrongly would spoil what follows.
 */
#include "platform/base/pickle.h"

#include <gtest/gtest.h>

#include "platform/base/numbers.h"

namespace base {
namespace {

std::string PayloadHex(const Pickle& pickle) {
  return HexEncode(pickle.payload().data(), pickle.payload().size());
}

TEST(Pickle, FillsValuesUpToWholeWords) {
  // The number before wide text counts UTF-16 units: "a" is one and the note sign two, D83C and
  // DFB5. Those 6 bytes then get 2 zeros.
  const struct {
    const char* what;
    void (*write)(Pickle*);
    const char* bytes;
  } cases[] = {
      {"negative number", [](Pickle* p) { p->WriteInt(-2); }, "FEFFFFFF"},
      {"truth", [](Pickle* p) { p->WriteBool(true); }, "01000000"},
      {"64 bits", [](Pickle* p) { p->WriteInt64(0x0102030405060708); }, "0807060504030201"},
      {"one byte", [](Pickle* p) { p->WriteBytes("\xAB", 1); }, "AB000000"},
      {"text", [](Pickle* p) { p->WriteString("abcde"); }, "050000006162636465000000"},
      {"no text", [](Pickle* p) { p->WriteString(""); }, "00000000"},
      {"wide text", [](Pickle* p) { p->WriteWString(L"a\U0001F3B5"); }, "0300000061003CD8B5DF0000"},
      {"bytes", [](Pickle* p) { p->WriteBytes("1234", 4); }, "31323334"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Pickle pickle(16);
    c.write(&pickle);
    EXPECT_EQ(PayloadHex(pickle), c.bytes);
    // The first header byte is enough, as the longest payload here has 12 bytes.
    EXPECT_EQ(static_cast<size_t>(pickle.data()[0]), pickle.payload().size());
  }
}

TEST(Pickle, GivesBackWhatWasWritten) {
  Pickle written(4);
  written.WriteBool(true);
  written.WriteWString(L"\u5F20\U0001F3B5");
  // One byte takes 4, so the text after it is found only if 3 zeros are skipped.
  written.WriteBytes("\7", 1);
  written.WriteString("a");
  written.WriteInt64(-1);

  // Looks into the bytes of `written`, which must stay unchanged meanwhile.
  const Pickle received(written.data(), 4);
  PickleIterator values(received);
  bool truth = false;
  std::wstring wide;
  uint8_t byte = 0;
  std::string text;
  int64_t number = 0;
  EXPECT_TRUE(values.ReadBool(&truth) && values.ReadWString(&wide) && values.ReadBytes(&byte, 1) &&
              values.ReadString(&text) && values.ReadInt64(&number));
  EXPECT_TRUE(truth);
  EXPECT_EQ(wide, L"\u5F20\U0001F3B5");
  EXPECT_EQ(byte, 7);
  EXPECT_EQ(text, "a");
  EXPECT_EQ(number, -1);
  EXPECT_FALSE(values.ReadBytes(&byte, 1));
}

TEST(Pickle, RefusesLengthsBeyondItsEnd) {
  // The last two cases succeed both ways: a length of 2 takes "ab" as text but all of "abcd" as
  // wide text.
  const struct {
    const char* what;
    std::string bytes;
    bool is_text;
    bool is_wide_text;
  } cases[] = {
      {"nothing there", "", false, false},
      {"part of a length", std::string("\1\0", 2), false, false},
      {"one byte too many", std::string("\5\0\0\0abcd", 8), false, false},
      {"a length of -1", "\xFF\xFF\xFF\xFFwxyz", false, false},
      {"a wide length that doubles to 2 in 32 bits", std::string("\1\0\0\x80wxyz", 8), false,
       false},
      {"exactly the rest", std::string("\2\0\0\0abcd", 8), true, true},
      {"without what fills it up", std::string("\1\0\0\0ab", 6), true, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const Pickle pickle(std::string_view(c.bytes), 0);
    std::string text = "before";
    std::wstring wide;
    // Each read has an iterator of its own, since reading uses up the bytes.
    EXPECT_EQ(PickleIterator(pickle).ReadString(&text), c.is_text);
    EXPECT_EQ(PickleIterator(pickle).ReadWString(&wide), c.is_wide_text);
    EXPECT_EQ(text == "before", !c.is_text);
  }
}

}  // namespace
}  // namespace base
