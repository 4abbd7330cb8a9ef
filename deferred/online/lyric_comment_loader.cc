/*
 * Answers comment counts from a map in memory and asks the service for those it lacks. Host calls
 * post their work to the runner, and only tasks and replies touch the map, so it has no lock. The
 * requester is made on the calling thread, and has one.
 */
#include "deferred/online/lyric_comment_loader.h"

#include <algorithm>

#include "common/unknown.h"

namespace lyric::internal {

LyricCommentLoader::LyricCommentLoader(base::WeakPtr<LyricConfigManager> config,
                                       scoped_refptr<base::SequencedTaskRunner> runner,
                                       scoped_refptr<INetworkContext> network)
    : config_(std::move(config)), runner_(std::move(runner)), network_(std::move(network)) {}

bool LyricCommentLoader::AsyncRequestCommentCount(const std::vector<base::MD5Digest>& hashes,
                                                  const base::MD5Digest& hash,
                                                  ILyricCommentLoadResponser* responser) {
  // True means that the request was posted, not that an answer will come: after Shutdown it is
  // dropped without a call to the responser.
  if (!runner_ || !network_ || !responser || shut_down_) return false;
  scoped_refptr<LyricCommentResquester> requester = GetRequester();
  return requester &&
         runner_->PostTask(
             "lyric::internal::LyricCommentLoader::AsyncRequestCommentCount",
             base::Bind(&LyricCommentLoader::RequestCommentCount, weak_factory_.GetWeakPtr(),
                        requester, hashes, hash, Responser(responser)));
}

// Once made, the requester is kept even if the configuration goes. While there is none, each
// request tries again.
scoped_refptr<LyricCommentResquester> LyricCommentLoader::GetRequester() {
  std::lock_guard hold(requester_lock_);
  if (requester_) return requester_;
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  if (config) {
    requester_ = zenmo::Make<LyricCommentResquester>(network_, runner_, config->GetCommentUrl());
  }
  return requester_;
}

void LyricCommentLoader::RequestCommentCount(const scoped_refptr<LyricCommentResquester>& requester,
                                             const std::vector<base::MD5Digest>& hashes,
                                             const base::MD5Digest& hash,
                                             const Responser& responser) {
  if (shut_down_) return;
  // A known count is answered at once, and then the other hashes in the list aren't asked for,
  // even if their counts are unknown.
  if (auto known = counts_.find(hash); known != counts_.end()) {
    responser->OnCommentCount(hash, known->second);
    return;
  }
  std::vector<base::MD5Digest> unknown;
  // Only the listed hashes are asked for, so the one to be answered has to be in the list to get a
  // count from the service.
  std::ranges::remove_copy_if(hashes, std::back_inserter(unknown),
                              [this](const auto& listed) { return counts_.contains(listed); });
  requester->RequestCommentCount(unknown, base::Bind(&LyricCommentLoader::OnCommentCounts,
                                                     weak_factory_.GetWeakPtr(), hash, responser));
}

void LyricCommentLoader::OnCommentCounts(const base::MD5Digest& hash, const Responser& responser,
                                         const LyricCommentResquester::Counts& counts) {
  if (shut_down_) return;
  for (const auto& [counted, count] : counts) counts_[counted] = count;
  auto known = counts_.find(hash);
  // A hash that the reply doesn't count is reported as 0, but the 0 isn't stored, so the next
  // request asks the service again.
  responser->OnCommentCount(hash, known == counts_.end() ? 0 : known->second);
}

bool LyricCommentLoader::AsyncUpdateCommentCount(const base::MD5Digest& hash, int count) {
  if (!runner_ || shut_down_) return false;
  // Posted so that the map is changed on the runner alone. A request that the same thread makes
  // afterwards finds the new count.
  return runner_->PostTask(
      "lyric::internal::LyricCommentLoader::AsyncUpdateCommentCount",
      base::Bind([hash, count](LyricCommentLoader* self) { self->counts_[hash] = count; },
                 weak_factory_.GetWeakPtr()));
}

}  // namespace lyric::internal
