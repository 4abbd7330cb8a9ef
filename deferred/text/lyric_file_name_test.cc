/*
 * Makes lyric file names and reads them back, with names from elsewhere and hex numbers at the
 * edges of what is accepted.
 */
#include "deferred/text/lyric_file_name.h"

#include <gtest/gtest.h>

#include "platform/base/encodings.h"

namespace lyric::internal {
namespace {

// With id 12, the name that ends in "-13-000001F4" loses only its offset of 500. As 13 isn't taken
// off, it is the last word and becomes the title, and the hash in front of it stays among the
// singers. The name "-" splits into two empty words, an empty title and one empty singer.
TEST(LyricFileName, IsReadBackAsItWasMade) {
  const base::MD5Digest hash = {{1, 2, 3}};
  const struct {
    std::wstring name;
    int id;
    int64_t offset;
    std::wstring title;
    std::vector<std::wstring> singers;
    bool has_hash;
  } cases[] = {
      {MakeLyricFileName(L"A - B - Song", hash, 12, base::TimeDelta::FromMilliseconds(-500)),
       12,
       -500,
       L"Song",
       {L"A", L"B"},
       true},
      {L"A-Song-01020300000000000000000000000000-12-000001F4(3).krc",
       12,
       500,
       L"Song",
       {L"A"},
       true},
      {L"/full/path/Song.krc", 12, 0, L"Song", {}, false},
      {L"A - B - C - Song.krc", 12, 0, L"Song", {L"A", L"B", L"C"}, false},
      {L"A - Song-" + std::wstring(32, L'x') + L".krc", 12, 0, L"Song", {L"A"}, false},
      // Of another lyric than the file's own: they stay words.
      {L"A-01020300000000000000000000000000-13-000001F4.krc",
       12,
       500,
       L"13",
       {L"A", L"01020300000000000000000000000000"},
       false},
      {L"-.krc", 0, 0, L"", {L""}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(base::WideToUTF8(c.name));
    LyricInfo info;
    info.path = base::FilePath(c.name);
    // Id and offset must be set before ReadFileName, which compares the words of the name with
    // them.
    info.lyric_id = c.id;
    info.offset = base::TimeDelta::FromMilliseconds(c.offset);
    ReadFileName(&info);
    EXPECT_EQ(info.title, c.title);
    EXPECT_EQ(info.singers, c.singers);
    EXPECT_EQ(info.song_hash, c.has_hash ? hash : base::MD5Digest{});
  }
  EXPECT_TRUE(MakeLyricFileName(L"A", hash, 12, base::TimeDelta::FromMilliseconds(-500))
                  .ends_with(L"-12-FFFFFE0C.krc"));
}

// "00000001FF" is five bytes, of which the first four give 1.
TEST(LyricFileName, HexNumbers) {
  const struct {
    const wchar_t* text;
    std::optional<int32_t> number;
  } cases[] = {{L"FF", 255}, {L"0000ff", 255}, {L"00000001FF", 1}, {L"FFFFFFFF", -1},
               {L"FFF", {}}, {L"0x", {}},      {L"", {}}};
  for (const auto& c : cases) EXPECT_EQ(Int32OfHex(c.text), c.number) << base::WideToUTF8(c.text);
}

}  // namespace
}  // namespace lyric::internal
