#include "platform/base/timer.h"

#include "platform/base/message_loop.h"

namespace base {

struct Timer::Run {
  tracked_objects::Location from_here;
  TimeDelta interval;
  Closure task;
  Timer* stops = nullptr;  // the timer, when the first call is the last
  TimeTicks not_before{};  // set by Reset
};

void Timer::Start(const tracked_objects::Location& from_here, TimeDelta interval, Closure task) {
  run_ = std::make_shared<Run>(Run{from_here, interval, std::move(task)});
  Post(run_, interval);
}

void Timer::StartOnce(const tracked_objects::Location& from_here, TimeDelta delay, Closure task) {
  Start(from_here, delay, std::move(task));
  run_->stops = this;
}

void Timer::Reset() {
  if (run_) run_->not_before = TimeTicks::Now() + run_->interval;
}

void Timer::Post(const std::shared_ptr<Run>& run, TimeDelta delay) {
  MessageLoop::current()->PostDelayedTask(
      run->from_here, [weak = std::weak_ptr<Run>(run)] { OnDue(weak); }, delay);
}

void Timer::OnDue(const std::weak_ptr<Run>& weak) {
  // Held while it runs, since the callback may stop or destroy the timer.
  const std::shared_ptr<Run> run = weak.lock();
  if (!run) return;
  const TimeDelta left = run->not_before - TimeTicks::Now();
  if (left > TimeDelta()) return Post(run, left);
  if (run->stops) run->stops->Stop();
  run->task();
  if (run.use_count() > 1) Post(run, run->interval);
}

}  // namespace base
