// How a host steers the download tasks, and its small questions about one.
//
// A question needs a whole "hash" and a "serialID". A task that doesn't exist has zeros.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class TaskCommands final : public Topic {
 public:
  using Topic::Topic;

  void Init() override { stop_tasks_on_close_ = true; }
  void Stop() override;

  void ReportTaskFlagA(const Request& request);
  void ReportTaskFlagB(const Request& request);
  void ReportTaskDownloadedKB(const Request& request);

  // Without a whole "hash" it names no task, which is enough to clear the mark.
  void SetNextPlaying(const Request& request);
  void SetLowMode(const Request& request);
  void SetSleep(const Request& request);
  void SetTransferMode(const Request& request);
  // Until a host says otherwise, all tasks stop when it leaves.
  void SetStopTasksOnClose(const Request& request);

 private:
  void ReportTaskFlag(const Request& request, bool (IP2P::*get)(int32_t, int32_t*, bool*));

  bool stop_tasks_on_close_ = false;  // a session that nobody opens stops none
};

}  // namespace transfer
