// Fetches one lyric from the lyric service and stores it as a KRC file.
#pragma once

#include <functional>
#include <string>

#include "deferred/include/host_contexts.h"
#include "deferred/include/lyric_file.h"
#include "deferred/lyric_config_manager.h"
#include "deferred/online/pending_requests.h"
#include "platform/base/task_runner.h"

namespace lyric::internal {

class LyricDownloaderByHTTP : public base::RefCountedThreadSafe<LyricDownloaderByHTTP> {
 public:
  // `no_reply` tells that the network had no answer at all. The file is null
  // unless the lyric was stored.
  using Done = std::function<void(bool no_reply, const scoped_refptr<LyricFile>& file)>;

  // What the service knows a lyric by, and the offset that it comes with.
  struct Lyric {
    int id;
    std::string accesskey;
    base::TimeDelta adjust;
  };

  LyricDownloaderByHTTP(scoped_refptr<INetworkContext> network,
                        base::WeakPtr<LyricConfigManager> config,
                        scoped_refptr<base::SequencedTaskRunner> runner);

  // Any thread. True: `done` is called once, on the runner, unless Shutdown
  // comes first. False: nothing was sent, and it isn't called.
  //
  // The lyric replaces a file at `target`; where that can't be, "target(1)" and
  // so on follow.
  bool RequestDownload(int request_id, const Lyric& lyric, const base::FilePath& target, Done done);

  void Shutdown() { pending_.Close(); }

 private:
  friend class base::RefCountedThreadSafe<LyricDownloaderByHTTP>;
  ~LyricDownloaderByHTTP() = default;

  void DownloadLyricSafeCallbackOnVector(int request_id, const Lyric& lyric,
                                         const base::FilePath& target, NetworkErrorType type,
                                         const std::string& body);
  void OnDownloadReply(int request_id, const Lyric& lyric, const base::FilePath& target,
                       NetworkErrorType type, const std::string& body);

  const scoped_refptr<INetworkContext> network_;
  const base::WeakPtr<LyricConfigManager> config_;
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  PendingRequests<Done> pending_;
  base::WeakPtrFactory<LyricDownloaderByHTTP> weak_factory_{this};
};

}  // namespace lyric::internal
