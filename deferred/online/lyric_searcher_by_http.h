// Asks the lyric service which lyrics there are for a song.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "deferred/include/host_contexts.h"
#include "deferred/include/lyric_loader.h"
#include "deferred/lyric_config_manager.h"
#include "deferred/online/pending_requests.h"
#include "platform/base/task_runner.h"

namespace lyric::internal {

enum class SearchDoneResult {
  kNoReply = 0,     // or the service's status 500
  kFound = 1,       // status 200, though the list may be empty
  kNotFound = 2,    // 404
  kBadRequest = 3,  // 400
  kUnreadable = 4,
};

class LyricSearcherByHTTP : public base::RefCountedThreadSafe<LyricSearcherByHTTP> {
 public:
  // The candidates come best first.
  using Done = std::function<void(SearchDoneResult, const std::vector<LyricSearchContent>&)>;

  LyricSearcherByHTTP(scoped_refptr<INetworkContext> network,
                      base::WeakPtr<LyricConfigManager> config,
                      scoped_refptr<base::SequencedTaskRunner> runner);

  // Any thread. True: `done` is called once, on the runner, unless Shutdown
  // comes first. False: nothing was sent, and it isn't called.
  bool RequestSearch(int request_id, bool manual, const std::wstring& keyword,
                     base::TimeDelta duration, const base::MD5Digest& song_hash, Done done);

  void Shutdown() { pending_.Close(); }

 private:
  friend class base::RefCountedThreadSafe<LyricSearcherByHTTP>;
  ~LyricSearcherByHTTP() = default;

  void SearchLyricSafeCallbackOnVector(int request_id, NetworkErrorType type,
                                       const std::string& body);
  void OnSearchReply(int request_id, NetworkErrorType type, const std::string& body);

  const scoped_refptr<INetworkContext> network_;
  const base::WeakPtr<LyricConfigManager> config_;
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  PendingRequests<Done> pending_;
  base::WeakPtrFactory<LyricSearcherByHTTP> weak_factory_{this};
};

}  // namespace lyric::internal
