/*
 * Moves pictures from the mixer to the window in passes on one thread. ProcessOutput fills free
 * samples and queues them, then ScheduleSample shows those that are due and requests the next
 * pass. One lock guards the queue, mixer, clock and runner through a whole pass, so a flush falls
 * between passes. Input notices have no effect until Start has set the runner.
 */
#include "playcore/video/evr/scheduler.h"

#include <algorithm>

#include "playcore/common/structured_exception.h"

namespace playcore {
namespace {

// What is less early than this is due.
constexpr base::TimeDelta kShortestWait = base::TimeDelta::FromMilliseconds(1);

}  // namespace

Scheduler::Scheduler(PresenterEngine* engine, OnMixerResult on_mixer_result, GetState get_state)
    : engine_(engine),
      on_mixer_result_(std::move(on_mixer_result)),
      get_state_(std::move(get_state)) {}

bool Scheduler::SetServices(scoped_refptr<IMFTransform> mixer) {
  const PRESENT_STATE state = get_state_();
  if (thread_.IsRunning() || state == PRESENT_STATE_STARTED || state == PRESENT_STATE_PAUSED) {
    return false;
  }
  base::AutoLock hold(queue_lock_);
  // After the swap the parameter holds the old mixer, which is thus released after the lock.
  std::swap(mixer_, mixer);
  return true;
}

void Scheduler::SetFrameRate(uint32_t numerator, uint32_t denominator) {
  // For 30000/1001 this gives 33'366 microseconds. Widening first keeps the product from
  // overflowing 32 bits.
  frame_duration_ = numerator == 0 ? 0 : int64_t{denominator} * 1'000'000 / numerator;
}

HRESULT Scheduler::Start(scoped_refptr<IMFClock> clock) {
  if (!clock || (!thread_.IsRunning() && !thread_.Start())) return E_FAIL;
  base::AutoLock hold(queue_lock_);
  std::swap(clock_, clock);
  runner_ = thread_.task_runner();
  return S_OK;
}

void Scheduler::Stop() {
  {
    base::AutoLock hold(queue_lock_);
    runner_ = nullptr;
    clock_ = nullptr;
    pending_pass_.reset();
    // A task that is waiting for the lock now finds its number outdated and returns before it can
    // use the null clock. The lock must be free before the thread is stopped, or that task could
    // never finish.
    ++last_request_;
  }
  thread_.Stop();
}

void Scheduler::Flush() {
  base::AutoLock hold(queue_lock_);
  for (auto& sample : std::exchange(queue_, {})) engine_->ReturnSample(std::move(sample));
  flushed_ = true;
}

void Scheduler::Redraw() {
  base::AutoLock hold(queue_lock_);
  if (!mixer_) return;
  engine_->Redraw(mixer_.get());
  for (const auto& sample : queue_) mixer_->ProcessOutput(sample.get());
}

bool Scheduler::IsQueueEmpty() {
  base::AutoLock hold(queue_lock_);
  return queue_.empty();
}

void Scheduler::ProcessInputNotify() {
  base::AutoLock hold(queue_lock_);
  if (!runner_) return;
  // Cleared in any state, so that a flush during playback doesn't cause an early picture in a
  // later pause.
  const bool after_flush = std::exchange(flushed_, false);
  const PRESENT_STATE state = get_state_();
  if (state == PRESENT_STATE_STARTED) {
    RequestPass({});
  } else if (state == PRESENT_STATE_PAUSED && after_flush) {
    // Even when it is early: the clock stands still.
    ProcessOutput();
    if (!queue_.empty()) PresentFirst();
  }
}

// ---- Passes

void Scheduler::RequestPass(base::TimeDelta delay) {
  const base::TimeTicks due = base::TimeTicks::Now() + delay;
  // An earlier pass will do. A sooner request replaces a later one: if request 7 is due in 30 ms
  // and a notice wants a pass now, request 8 is posted and 7 does nothing when it fires.
  if (pending_pass_ && *pending_pass_ <= due) return;
  pending_pass_ = due;
  runner_->PostDelayedTask(
      FROM_HERE, [this, request = ++last_request_] { ProcessLoop(request); }, delay);
}

void Scheduler::ProcessLoop(uint64_t request) {
  base::AutoLock hold(queue_lock_);
  if (request != last_request_) return;
  // Must come before the work: a due time already past would make RequestPass drop whatever this
  // pass asks for.
  pending_pass_.reset();
  if (get_state_() != PRESENT_STATE_STARTED) return;
  try {
    ProcessOutput();
    ScheduleSample();
  } catch (const StructuredException& fault) {
    ReportException(fault);
  }
}

void Scheduler::ProcessOutput() {
  scoped_refptr<IMFSample> sample;
  // Ends without a callback when no sample is free; only a failing mixer is reported.
  for (unsigned produced = 0; mixer_ && SUCCEEDED(engine_->GetFreeSample(&sample)); ++produced) {
    const HRESULT result = mixer_->ProcessOutput(sample.get());
    if (FAILED(result)) {
      engine_->ReturnSample(std::move(sample));
      return on_mixer_result_(result, produced);
    }
    queue_.push_back(std::move(sample));
  }
}

void Scheduler::ScheduleSample() {
  while (!queue_.empty()) {
    const base::TimeDelta wait = GetTimeUntilPresentation(queue_.front().get());
    // If this pass has already shown a picture, an immediate pass is pending and this wait is
    // dropped; that pass works it out again.
    if (wait >= kShortestWait) return RequestPass(wait);
    PresentFirst();
    RequestPass({});  // a sample has become free
  }
}

void Scheduler::PresentFirst() {
  scoped_refptr<IMFSample> sample = std::move(queue_.front());
  queue_.pop_front();
  engine_->PresentSample(std::move(sample));
}

base::TimeDelta Scheduler::GetTimeUntilPresentation(IMFSample* sample) const {
  LONGLONG time, now, system_time;
  // Without a sample time or a clock reading the picture is due at once, rather than stuck at the
  // head of the queue.
  if (FAILED(sample->GetSampleTime(&time)) ||
      FAILED(clock_->GetCorrelatedTime(&now, &system_time)) || now >= time) {
    return {};
  }
  // Dividing by 10 turns 100 ns units into microseconds. At 25 pictures a second, one that is 60
  // ms early waits 40 ms, is looked at again, and waits the other 20.
  return base::TimeDelta::FromMicroseconds(std::min((time - now) / 10, frame_duration_.load()));
}

}  // namespace playcore
