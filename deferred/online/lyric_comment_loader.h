// Comment counts of songs: those that are known, and the service's for the rest.
#pragma once

#include <atomic>
#include <map>
#include <mutex>

#include "deferred/include/lyric_comment_loader.h"
#include "deferred/lyric_config_manager.h"
#include "deferred/online/lyric_comment_requester.h"

namespace lyric::internal {

// Works on its runner; the host asks on any thread.
class LyricCommentLoader : public ILyricCommentLoader,
                           public base::RefCountedThreadSafe<LyricCommentLoader> {
 public:
  LyricCommentLoader(base::WeakPtr<LyricConfigManager> config,
                     scoped_refptr<base::SequencedTaskRunner> runner,
                     scoped_refptr<INetworkContext> network);

  bool AsyncRequestCommentCount(const std::vector<base::MD5Digest>& hashes,
                                const base::MD5Digest& hash,
                                ILyricCommentLoadResponser* responser) override;
  bool AsyncUpdateCommentCount(const base::MD5Digest& hash, int count) override;

  // Refuses requests from here on; replies under way are dropped.
  void Shutdown() { shut_down_ = true; }

 private:
  friend class base::RefCountedThreadSafe<LyricCommentLoader>;
  ~LyricCommentLoader() override = default;

  using Responser = scoped_refptr<ILyricCommentLoadResponser>;

  // Made by the first request, with the URL that is set then; null when the
  // configuration is gone.
  scoped_refptr<LyricCommentResquester> GetRequester();
  void RequestCommentCount(const scoped_refptr<LyricCommentResquester>& requester,
                           const std::vector<base::MD5Digest>& hashes, const base::MD5Digest& hash,
                           const Responser& responser);
  void OnCommentCounts(const base::MD5Digest& hash, const Responser& responser,
                       const LyricCommentResquester::Counts& counts);

  const base::WeakPtr<LyricConfigManager> config_;
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  const scoped_refptr<INetworkContext> network_;
  // Ordered: the server names the keys, and could make them all collide in a hash table.
  std::map<base::MD5Digest, int> counts_;
  std::atomic<bool> shut_down_ = false;
  std::mutex requester_lock_;
  scoped_refptr<LyricCommentResquester> requester_;
  base::WeakPtrFactory<LyricCommentLoader> weak_factory_{this};
};

}  // namespace lyric::internal
