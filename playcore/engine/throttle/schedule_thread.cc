#include "playcore/engine/throttle/schedule_thread.h"

#include <new>

#include "platform/base/waitable_event.h"

namespace playcore {

using ScheduleThread = ThreadCpuUsageControl::ScheduleThread;

constexpr base::TimeDelta kTickInterval = base::TimeDelta::FromMilliseconds(30);

// Never destroyed: a host may release a brake while the process ends. Without brakes it
// holds neither a thread nor memory.
ScheduleThread* ScheduleThread::GetInstance() {
  alignas(ScheduleThread) static char storage[sizeof(ScheduleThread)];
  static ScheduleThread* const instance = new (storage) ScheduleThread;
  return instance;
}

void ScheduleThread::RegisterController(ThreadCpuUsageControl* controller) {
  std::lock_guard hold(lock_);
  if (timers_.contains(controller) || !thread_.Start()) return;
  base::Timer* timer = (timers_[controller] = std::make_unique<base::Timer>()).get();
  thread_.task_runner()->PostTask(FROM_HERE, [=] { starTickTimer(timer, controller); });
}

void ScheduleThread::starTickTimer(base::Timer* timer, ThreadCpuUsageControl* controller) {
  timer->Start(FROM_HERE, kTickInterval, [controller] { controller->CheckUsage(); });
}

void ScheduleThread::UnregisterController(ThreadCpuUsageControl* controller) {
  std::unique_lock hold(lock_);
  const auto found = timers_.find(controller);
  if (found == timers_.end()) return;
  base::WaitableEvent stopped(true, false);
  thread_.task_runner()->PostTask(FROM_HERE, [timer = found->second.get(), &stopped] {
    timer->Stop();
    stopped.Signal();
  });
  // A tick under way calls the host, which may start another brake.
  hold.unlock();
  stopped.Wait();
  hold.lock();
  timers_.erase(found);
  if (timers_.empty()) thread_.Stop();
}

}  // namespace playcore
