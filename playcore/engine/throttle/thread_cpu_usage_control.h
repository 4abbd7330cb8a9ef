// The brake that a host gets: it measures its thread at every tick of the scheduler,
// and lets it rest as the planner says.
#pragma once

#include <atomic>

#include "common/unknown.h"
#include "playcore/engine/throttle/rest_planner.h"
#include "playcore/include/thread_cpu_usage_control.h"

namespace playcore {

class ThreadCpuUsageControl final : public zenmo::Implements<IThreadCpuUsageControl> {
 public:
  class ScheduleThread;

  // Waits for a tick that is under way.
  ~ThreadCpuUsageControl() override;

  void SetThread(DWORD thread) override;
  void SetProgressSource(IWorkProgress* progress) override { progress_source_ = progress; }
  void SetMaxCpuPercent(int percent) override;
  void SetNormalPriority(bool normal) override;
  void SetLimit(DWORD milliseconds) override { planner_.time_limit_ms = milliseconds; }
  void SetTimes(int64_t total_work) override { planner_.total_work = total_work; }
  void Start() override;

 private:
  // The tick, on "sched".
  void CheckUsage();

  RestPlanner planner_;
  std::atomic<DWORD> thread_id_{0};  // 0 for none
  std::atomic<bool> other_thread_{true};
  std::atomic<IWorkProgress*> progress_source_{nullptr};
  std::atomic<bool> registered_{false};
  std::atomic<DWORD> last_rested_{0};  // the thread, which SetThread may have replaced
};

}  // namespace playcore
