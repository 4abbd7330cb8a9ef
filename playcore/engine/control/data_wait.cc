/*
 * Turns a splitter's buffering notices into the events begin, progress and over. The notices only
 * post tasks to the runner, where Begin and Finish change the state and a timer reports the
 * percentage in between. After End, a task that comes late finds no splitter or no wait, and does
 * nothing.
 */
#include "playcore/engine/control/data_wait.h"

#include <algorithm>

namespace playcore {

scoped_refptr<DataWait> DataWait::Create(scoped_refptr<IBufferingControl> splitter,
                                         scoped_refptr<base::SequencedTaskRunner> runner,
                                         Events events) {
  auto wait = zenmo::Make<DataWait>(splitter, std::move(runner), std::move(events));
  splitter->SetListener(wait.get());
  return wait;
}

void DataWait::End() {
  timer_.Stop();
  is_waiting_ = false;
  // The splitter may outlive the engine while its graph fades out.
  splitter_->SetListener(nullptr);
  splitter_ = nullptr;
}

void DataWait::BufferingStarted() {
  // The task's own reference keeps the object alive until it has run.
  runner_->PostTask(FROM_HERE, [self = scoped_refptr(this)] { self->Begin(); });
}

void DataWait::BufferingStopped() {
  runner_->PostTask(FROM_HERE, [self = scoped_refptr(this)] { self->Finish(); });
}

void DataWait::Begin() {
  if (!splitter_) return;
  // begin() may decline the wait; then neither progress nor over follows.
  is_waiting_ = events_.begin();
  if (!is_waiting_) return;
  highest_percent_ = 0;
  timer_.Start(FROM_HERE, base::TimeDelta::FromMilliseconds(100), [this] { OnTimer(); });
}

void DataWait::Finish() {
  if (!is_waiting_) return;
  is_waiting_ = false;
  timer_.Stop();
  events_.over();
}

void DataWait::OnTimer() {
  const int64_t target = splitter_->GetBufferingDuration();
  if (target <= 0) return;
  const int64_t percent = splitter_->GetBufferedDuration() * 100 / target;
  if (percent >= 100) return;  // the splitter tells the end of the wait
  // Progress doesn't go back within a wait: after 40, a reading of 30 is reported as 40.
  highest_percent_ = std::max(highest_percent_, percent);
  events_.progress(highest_percent_);
}

}  // namespace playcore
