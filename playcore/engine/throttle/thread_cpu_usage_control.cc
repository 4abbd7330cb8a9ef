#include "playcore/engine/throttle/thread_cpu_usage_control.h"

#include <sched.h>
#include <signal.h>
#include <time.h>
#include <unistd.h>

#include "platform/base/native_library.h"
#include "platform/graph/media_time.h"
#include "platform/shared/include/thread_rest.h"
#include "playcore/engine/throttle/schedule_thread.h"

namespace playcore {
namespace {

bool IsThreadOfThisProcess(DWORD thread) { return tgkill(getpid(), thread, 0) == 0; }

// In 100 ns; 0 when there is no such thread.
int64_t ProcessorTime(DWORD thread) {
  // How Linux names the clock of one thread's user and kernel time.
  const auto clock = static_cast<clockid_t>(~thread << 3 | 6);
  timespec time;
  if (thread == 0 || clock_gettime(clock, &time) != 0) return 0;
  return time.tv_sec * kUnitsPerSecond + time.tv_nsec / 100;
}

}  // namespace

ThreadCpuUsageControl::~ThreadCpuUsageControl() {
  if (!registered_) return;
  // First, since the thread may rest with the heap's lock; and again, since a last tick
  // may begin another rest.
  WakeThread(last_rested_);
  ScheduleThread::GetInstance()->UnregisterController(this);
  WakeThread(last_rested_);
}

void ThreadCpuUsageControl::SetThread(DWORD thread) {
  other_thread_ = thread != static_cast<DWORD>(gettid());
  thread_id_ = IsThreadOfThisProcess(thread) ? thread : 0;
}

void ThreadCpuUsageControl::SetMaxCpuPercent(int percent) {
  if (percent >= 1 && percent <= 100) planner_.max_cpu_percent = percent;
}

// Not a nice value, which an ordinary user can't take back.
void ThreadCpuUsageControl::SetNormalPriority(bool normal) {
  const DWORD thread = thread_id_;
  const sched_param no_priority{};
  if (!IsThreadOfThisProcess(thread)) return;
  sched_setscheduler(thread, normal ? SCHED_OTHER : SCHED_BATCH, &no_priority);
}

void ThreadCpuUsageControl::Start() {
  if (!other_thread_) return;
  registered_ = true;
  ScheduleThread::GetInstance()->RegisterController(this);
}

void ThreadCpuUsageControl::CheckUsage() {
  // A thread that has named itself is never braked: the ticking one takes its place.
  const DWORD thread = other_thread_ ? thread_id_.load() : gettid();
  const int64_t now_ms = (base::TimeTicks::Now() - base::TimeTicks()).InMilliseconds();
  const int64_t rest_ms = planner_.Tick(now_ms, ProcessorTime(thread), [this] {
    IWorkProgress* source = progress_source_;
    return source ? source->GetProgress(this) : 0;
  });
  if (rest_ms < 1) return;
  last_rested_ = thread;
  RestThread(thread, rest_ms);
}

}  // namespace playcore

ZENMO_EXPORT HRESULT CreateThreadCpuUsageControl(IThreadCpuUsageControl** control) {
  if (!control) return E_POINTER;
  *control = zenmo::Make<playcore::ThreadCpuUsageControl>().Detach();
  return S_OK;
}
ZENMO_ORDINAL(6, CreateThreadCpuUsageControl)
