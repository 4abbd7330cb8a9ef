// Ticks all brakes of the process every 30 ms on the thread "sched", which runs while
// there are any.
#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "platform/base/thread.h"
#include "platform/base/timer.h"
#include "playcore/engine/throttle/thread_cpu_usage_control.h"

namespace playcore {

class ThreadCpuUsageControl::ScheduleThread {
 public:
  static ScheduleThread* GetInstance();

  // Any thread. A second time changes nothing.
  void RegisterController(ThreadCpuUsageControl* controller);
  // Any thread but "sched". When it returns, no tick of the controller runs or will.
  void UnregisterController(ThreadCpuUsageControl* controller);

 private:
  static void starTickTimer(base::Timer* timer, ThreadCpuUsageControl* controller);

  std::mutex lock_;  // for the map, and the thread's start and stop
  // The timers are started and stopped on "sched".
  std::map<ThreadCpuUsageControl*, std::unique_ptr<base::Timer>> timers_;
  base::Thread thread_{"sched"};
};

}  // namespace playcore
