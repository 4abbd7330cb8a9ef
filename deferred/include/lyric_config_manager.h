// What the host sets for the lyrics library.
//
// The services answer a GET, and the one for song languages a POST, with JSON. Each member has
// to be there; "proposal" is the id of the candidate to prefer:
//
//   search     {"status":200,"info":"","keyword":"","proposal":"7","candidates":[
//                {"id":"7","uid":"1","accesskey":"K","singer":"A","song":"T","duration":200000,
//                 "score":60,"adjust":0}]}                                times in milliseconds
//   download   {"status":200,"info":"","fmt":"krc","charset":"utf8","content":"..."}
//                                                                         a KRC file in Base64
//   comments   {"00112233445566778899aabbccddeeff":12}                    by the song's hash
//   languages  {"status":1,"data":[{"language":"国语"}]}
#pragma once

#include <string>

#include "platform/base/time.h"

namespace lyric {

// From any thread. A value counts from the next request that reads it. Without
// their URLs lyrics are neither searched for nor downloaded.
class ILyricConfigManager {
 public:
  virtual void SetSearchUrl(const std::string& url) = 0;
  virtual std::string GetSearchUrl() = 0;
  virtual void SetDownloadUrl(const std::string& url) = 0;
  virtual std::string GetDownloadUrl() = 0;
  // Where downloaded lyrics go. The folder must exist: without it every download fails. KRC
  // files that lie there are found by themselves only when Init finds the lyric store empty,
  // else they need ILyricLocalManager::AsyncAddLyric.
  virtual void SetLyricFolder(const std::wstring& folder) = 0;
  virtual std::wstring GetLyricFolder() = 0;
  // For how long after its last use a lyric is taken without asking the service
  // for a newer one. 2 days.
  virtual void SetPeriod1(const base::TimeDelta& period) = 0;
  // How often the index looks whether a file is still there. 60 days. It then forgets
  // one that is missing, unless its folder is missing or empty: a drive may be unplugged.
  virtual void SetPeriod2(const base::TimeDelta& period) = 0;
  // Who asks for song languages.
  virtual void SetAppId(int id) = 0;
  virtual void SetClientVersion(int version) = 0;
  virtual void SetMid(const std::string& mid) = 0;
  // For how long a song language is taken without asking again. 180 days.
  virtual void SetPeriod3(const base::TimeDelta& period) = 0;
  virtual void SetSongLanguageUrl(const std::string& url) = 0;
  // Read once, by the first request for a comment count.
  virtual void SetCommentUrl(const std::string& url) = 0;
  // Signs the requests for song languages.
  virtual void SetSongLanguageKey(const std::string& key) = 0;
  virtual ~ILyricConfigManager() = default;
};

}  // namespace lyric
