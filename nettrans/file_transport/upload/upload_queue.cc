#include "nettrans/file_transport/upload/upload_queue.h"

#include <algorithm>

namespace zenmo_p2p {

void UploadQueue::Add(const UploadTask& task) {
  entries_.try_emplace({task.session_id, task.hash}, Entry{task, arrivals_++, false});
}

void UploadQueue::Remove(int64_t session_id, const base::MD5Digest& hash) {
  entries_.erase({session_id, hash});
}

void UploadQueue::SetTaskPaused(int64_t session_id, const base::MD5Digest& hash, bool paused) {
  const auto found = entries_.find({session_id, hash});
  if (found != entries_.end()) found->second.paused = paused;
}

void UploadQueue::SetSessionPaused(int64_t session_id, bool paused) {
  for (auto it = entries_.lower_bound({session_id, {}});
       it != entries_.end() && it->second.task.session_id == session_id; ++it) {
    it->second.paused = paused;
  }
}

std::vector<UploadTask> UploadQueue::Take(bool paused_too) {
  std::vector<Entry> taken;
  for (auto it = entries_.begin(); it != entries_.end();) {
    if (it->second.paused && !paused_too) {
      ++it;
    } else {
      taken.push_back(it->second);
      it = entries_.erase(it);
    }
  }
  std::ranges::sort(taken, {}, &Entry::arrival);
  std::vector<UploadTask> tasks;
  for (const Entry& entry : taken) tasks.push_back(entry.task);
  return tasks;
}

}  // namespace zenmo_p2p
