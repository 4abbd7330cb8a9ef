// Asks the lyric service which lyrics there are for a song.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "deferred/include/lyric_loader.h"
#include "deferred/online/lyric_service_requester.h"

namespace lyric::internal {

enum class SearchDoneResult {
  kNoReply = 0,     // or the service's status 500
  kFound = 1,       // status 200, though the list may be empty
  kNotFound = 2,    // 404
  kBadRequest = 3,  // 400
  kUnreadable = 4,
};

class LyricSearcherByHTTP : public LyricServiceRequester {
 public:
  // The candidates come best first.
  using Done = std::function<void(SearchDoneResult, const std::vector<LyricSearchContent>&)>;

  using LyricServiceRequester::LyricServiceRequester;

  // Any thread. True: `done` is called once, on the runner, unless Shutdown
  // comes first. False: nothing was sent, and it isn't called.
  bool RequestSearch(int request_id, bool manual, const std::wstring& keyword,
                     base::TimeDelta duration, const base::MD5Digest& song_hash, Done done);
};

}  // namespace lyric::internal
