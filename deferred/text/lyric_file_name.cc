/*
 * Builds the names of lyric files and takes them apart again. Making a name only joins its parts,
 * so the song name has to be cleaned and shortened before. Reading goes from the last word to the
 * first, because the singers in front can be any number. Offset and id are taken off only where
 * they equal those already set in the record.
 */
#include "deferred/text/lyric_file_name.h"

#include <algorithm>

#include "common/hash_text.h"
#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace lyric::internal {
namespace {

using namespace std::string_view_literals;

// Of the 255 bytes that a name can have, hash, id, offset and extension take up
// to 58, and "(9999)" another 6.
constexpr size_t kLongestSongName = 191;

// Tags with several artists have a NUL between them, which would end the name.
constexpr std::wstring_view kInvalidChars = L"\\/:*?\"<>|\t\0"sv;

}  // namespace

// Behind the song name come at most 1 + 32 bytes of hash, 1 + 11 of id, 1 + 8 of offset and 4 of
// extension, the 58 that kLongestSongName allows for.
std::wstring MakeLyricFileName(std::wstring_view song_name, const base::MD5Digest& song_hash,
                               int lyric_id, base::TimeDelta offset) {
  return std::wstring(song_name) + L"-" + base::UTF8ToWide(base::MD5DigestToBase16(song_hash)) +
         L"-" + std::to_wstring(lyric_id) + L"-" +
         HexOfInt32(static_cast<int32_t>(offset.InMilliseconds())) + L".krc";
}

std::wstring RemoveInvalidFileNameChars(std::wstring_view song_name) {
  std::wstring name(song_name);
  std::erase_if(name, [](wchar_t c) { return kInvalidChars.find(c) != kInvalidChars.npos; });
  return name;
}

// Counts UTF-8 bytes but cuts between wide characters: 63 characters of three bytes take 189 and
// fit, a 64th would make 192.
std::wstring ShortenSongName(std::wstring_view song_name) {
  size_t bytes = 0;
  size_t length = 0;
  for (; length < song_name.size(); ++length) {
    bytes += base::WideToUTF8(song_name.substr(length, 1)).size();
    if (bytes > kLongestSongName) break;
  }
  return std::wstring(song_name.substr(0, length));
}

void ReadFileName(LyricInfo* info) {
  std::vector<std::wstring> words =
      SplitAndTrimWords(info->path.BaseName().RemoveExtension().value());
  // A repeated name ends in "(1)", "(2)" ...
  if (words.size() >= 4 && Int32OfHex(words.back().substr(0, words.back().find(L'('))) ==
                               info->offset.InMilliseconds()) {
    words.pop_back();
  }
  int id;
  // At least two words must be left in front of the id, so a title that happens to equal it isn't
  // lost from "A - 12".
  if (words.size() >= 3 && base::StringToInt(words.back(), &id) && id == info->lyric_id) {
    words.pop_back();
  }
  // The length alone decides: a word of 32 characters is dropped even when it is no hash.
  if (words.size() >= 2 && words.back().size() == 32) {
    zenmo::ParseHashText(words.back(), &info->song_hash);
    words.pop_back();
  }
  if (words.empty()) return;
  info->title = std::move(words.back());
  words.pop_back();
  info->singers = std::move(words);
}

std::vector<std::wstring> SplitAndTrimWords(std::wstring_view text) {
  std::vector<std::wstring> words = base::SplitString(text, L'-');
  for (std::wstring& word : words) word = base::TrimWhitespace(word);
  return words;
}

std::wstring HexOfInt32(int32_t value) { return base::StringPrintf(L"%08X", value); }

std::optional<int32_t> Int32OfHex(std::wstring_view text) {
  std::vector<uint8_t> bytes;
  if (!base::HexStringToBytes(base::WideToUTF8(text), &bytes)) return {};
  uint32_t value = 0;
  // The shifts are done unsigned, so that eight digits can fill the sign bit: "FFFFFFFF" becomes
  // -1.
  for (size_t i = 0; i < std::min<size_t>(bytes.size(), 4); ++i) value = value << 8 | bytes[i];
  return static_cast<int32_t>(value);
}

}  // namespace lyric::internal
