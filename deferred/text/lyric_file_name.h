// The name of a lyric file tells its song and its lyric:
//
//   Singer A - Title-00112233445566778899aabbccddeeff-1234-000001F4.krc
//
// the song's name and hash, the lyric's id, and its offset in milliseconds.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "deferred/include/lyric_info.h"

namespace lyric::internal {

std::wstring MakeLyricFileName(std::wstring_view song_name, const base::MD5Digest& song_hash,
                               int lyric_id, base::TimeDelta offset);

// A song's name as a file name can begin with it: without \ / : * ? " < > |, tabs
// and NULs, and so short that the rest, and the number of a repeated name, fit.
std::wstring RemoveInvalidFileNameChars(std::wstring_view song_name);
std::wstring ShortenSongName(std::wstring_view song_name);

// Fills singers, title and song hash from the name of the record's path. Id and
// offset are recognised there by the record's own.
void ReadFileName(LyricInfo* info);

// "Singer A - Singer B - Title" without the "-" and the blanks around it.
std::vector<std::wstring> SplitAndTrimWords(std::wstring_view text);

// The number as eight digits, "FFFFFE0C" for -500.
std::wstring HexOfInt32(int32_t value);
// None for what isn't an even number of digits; of more than eight the first count.
std::optional<int32_t> Int32OfHex(std::wstring_view text);

}  // namespace lyric::internal
