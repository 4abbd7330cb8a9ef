// Asks the comment service how many comments songs have.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "deferred/include/host_contexts.h"
#include "platform/base/md5.h"
#include "platform/base/task_runner.h"

namespace lyric::internal {

// Misspelt in the names of its tasks, which the host's runner sees, and so here.
class LyricCommentResquester : public base::RefCountedThreadSafe<LyricCommentResquester> {
 public:
  using Counts = std::vector<std::pair<base::MD5Digest, int>>;
  using Done = std::function<void(const Counts&)>;

  LyricCommentResquester(scoped_refptr<INetworkContext> network,
                         scoped_refptr<base::SequencedTaskRunner> runner, std::string url);

  // One request for all. True: `done` is called on the runner, with what could
  // be read of the reply. False: nothing was sent, and it isn't called.
  bool RequestCommentCount(const std::vector<base::MD5Digest>& hashes, Done done);

 private:
  friend class base::RefCountedThreadSafe<LyricCommentResquester>;
  ~LyricCommentResquester() = default;

  void OnCommentCountReply(const Done& done, const std::string& body);

  const scoped_refptr<INetworkContext> network_;
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  const std::string url_;
  base::WeakPtrFactory<LyricCommentResquester> weak_factory_{this};
};

}  // namespace lyric::internal
