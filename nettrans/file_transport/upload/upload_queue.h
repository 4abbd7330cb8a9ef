// The files that wait to be uploaded, by upload session and hash. It takes no lock.
#pragma once

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "platform/base/md5.h"

namespace zenmo_p2p {

struct UploadTask {
  int64_t session_id = 0;
  base::MD5Digest hash{};
  int32_t user_id = 0;
};

class UploadQueue {
 public:
  // A task that is queued stays as it is.
  void Add(const UploadTask& task);
  void Remove(int64_t session_id, const base::MD5Digest& hash);
  void SetTaskPaused(int64_t session_id, const base::MD5Digest& hash, bool paused);
  void SetSessionPaused(int64_t session_id, bool paused);

  // Both in the order in which the tasks were added.
  std::vector<UploadTask> TakeUnpaused() { return Take(false); }
  std::vector<UploadTask> TakeAll() { return Take(true); }

 private:
  struct Entry {
    UploadTask task;
    uint64_t arrival;
    bool paused;
  };

  std::vector<UploadTask> Take(bool paused_too);

  std::map<std::pair<int64_t, base::MD5Digest>, Entry> entries_;
  uint64_t arrivals_ = 0;
};

}  // namespace zenmo_p2p
