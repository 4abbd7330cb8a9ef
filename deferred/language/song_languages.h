// The languages that songs are sung in, by number and by the name that the
// service gives them.
#pragma once

#include <string>
#include <string_view>

#include "deferred/include/song_language.h"

namespace lyric::internal {

// Unknown numbers and names are kOtherLanguage. Blanks around a name don't count.
std::wstring GetSongLanguageName(SongLanguage language);
SongLanguage GetSongLanguageByName(std::wstring_view name);

}  // namespace lyric::internal
