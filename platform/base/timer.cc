#include "platform/base/timer.h"

#include "platform/base/message_loop.h"

namespace base {

struct Timer::Run {
  tracked_objects::Location from_here;
  TimeDelta interval;
  Closure task;
};

void Timer::Start(const tracked_objects::Location& from_here, TimeDelta interval, Closure task) {
  run_ = std::make_shared<Run>(Run{from_here, interval, std::move(task)});
  PostNext(run_);
}

void Timer::PostNext(const std::shared_ptr<Run>& run) {
  MessageLoop::current()->PostDelayedTask(
      run->from_here,
      [weak = std::weak_ptr<Run>(run)] {
        // Held while it runs, since the callback may stop or destroy the timer.
        std::shared_ptr<Run> run = weak.lock();
        if (!run) return;
        run->task();
        if (run.use_count() > 1) PostNext(run);
      },
      run->interval);
}

}  // namespace base
