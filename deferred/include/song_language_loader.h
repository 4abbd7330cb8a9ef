// In which language a song is sung.
#pragma once

#include <string>

#include "deferred/include/song_language.h"
#include "platform/win32/unknown.h"

namespace lyric {

struct ISongLanguageLoadResponser : IUnknown {
  // On the third runner. `ok` is always true: a failure answers kOtherLanguage.
  virtual void OnSongLanguageLoaded(int request_id, bool ok, SongLanguage language) = 0;

 protected:
  ~ISongLanguageLoadResponser() = default;
};

// From any thread.
class ISongLanguageLoader {
 public:
  // From the store, or from the service when the store has none or an old one.
  // The request's id, or -1 without a hash, without a responser, or when the
  // runner has ended; there is no answer then.
  virtual int AsyncRequestSongLanguage(const base::MD5Digest& song_hash,
                                       ISongLanguageLoadResponser* responser) = 0;
  // As the services and the host's users call it, in Chinese.
  virtual std::wstring GetSongLanguageName(SongLanguage language) = 0;
  virtual SongLanguage GetSongLanguageByName(const std::wstring& name) = 0;
  virtual ~ISongLanguageLoader() = default;
};

}  // namespace lyric
