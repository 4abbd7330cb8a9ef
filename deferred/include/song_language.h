// In which language a song is sung.
#pragma once

#include "platform/base/md5.h"
#include "platform/base/time.h"

namespace lyric {

// 0 to 31, see ISongLanguageLoader::GetSongLanguageName.
using SongLanguage = int32_t;

// Also for whatever isn't known.
inline constexpr SongLanguage kOtherLanguage = 31;

// The record that the host stores.
struct SongLanguageInfo {
  base::MD5Digest hash = {};  // of the song
  SongLanguage language = 0;
  base::Time time;  // when it was stored last
};

}  // namespace lyric
