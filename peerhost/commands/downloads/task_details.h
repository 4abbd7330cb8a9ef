// How download tasks stand: a host hears of each task that changes, and every two seconds
// of those that it observes.
#pragma once

#include <map>

#include "peerhost/commands/topic.h"
#include "platform/base/timer.h"

namespace transfer {

class TaskDetails final : public Topic {
 public:
  using Topic::Topic;

  void Init() override;
  void Stop() override;

  // These are counted for each "hash", whether or not it has a task. The first one sends
  // a detail at once.
  void ObserveTaskDetail(const Request& request);
  void UnobserveTaskDetail(const Request& request);

  // A task has changed: its information, and then its detail.
  void OnDownloadFileDetailCallback(const zenmo_p2p::TaskState& state);

 private:
  void UpdateDownloadInfos();
  void SendTaskInfo(const base::MD5Digest& hash);
  void SendTaskDetail(const base::MD5Digest& hash);

  std::map<base::MD5Digest, int64_t> observed_;
  std::shared_ptr<void> task_events_;
  base::Timer timer_;
};

}  // namespace transfer
