// What the search for lyrics and their download have in common: a request to the
// lyric service, whose reply is handled on the first runner.
#pragma once

#include <functional>
#include <string>

#include "deferred/include/host_contexts.h"
#include "deferred/lyric_config_manager.h"
#include "deferred/online/pending_requests.h"
#include "platform/base/task_runner.h"

namespace lyric::internal {

class LyricServiceRequester : public base::RefCountedThreadSafe<LyricServiceRequester> {
 public:
  LyricServiceRequester(scoped_refptr<INetworkContext> network,
                        base::WeakPtr<LyricConfigManager> config,
                        scoped_refptr<base::SequencedTaskRunner> runner);

  // Drops the replies that are still to come, and refuses requests from here on.
  void Shutdown() { pending_.Close(); }

 protected:
  using Reply = std::function<void(NetworkErrorType, const std::string& body)>;

  virtual ~LyricServiceRequester() = default;

  // Any thread. True: `reply` is called once, on the runner, unless Shutdown comes
  // first. False: nothing was sent, and it isn't called. The host's runner sees the
  // name of the task.
  bool Request(int request_id, const std::string& url, const std::string& query,
               const char* task_name, Reply reply);

  const base::WeakPtr<LyricConfigManager> config_;

 private:
  friend class base::RefCountedThreadSafe<LyricServiceRequester>;

  void OnResponse(int request_id, const char* task_name, NetworkErrorType type,
                  const std::string& body);
  void HandleReply(int request_id, NetworkErrorType type, const std::string& body);

  const scoped_refptr<INetworkContext> network_;
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  PendingRequests<Reply> pending_;
  base::WeakPtrFactory<LyricServiceRequester> weak_factory_{this};
};

}  // namespace lyric::internal
