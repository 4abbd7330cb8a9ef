/*
 * Keeps the playing position as a seek target plus the stream time since, which follows the clock
 * while running and stands still otherwise.
 */
#include "platform/graph/graph_position.h"

#include <algorithm>

void GraphPosition::Seek(REFERENCE_TIME target) {
  std::lock_guard hold(mutex_);
  target_ = std::clamp(target, -kLargestTime, kLargestTime);
  ended_ = false;
  stream_time_ = 0;
  clock_ = nullptr;
}

REFERENCE_TIME GraphPosition::Run(IReferenceClock* clock, REFERENCE_TIME delay) {
  REFERENCE_TIME now = 0;
  clock->GetTime(&now);
  std::lock_guard hold(mutex_);
  // With the clock at 1000, a delay of 100 and 300 already played, start_ is 800, so stream time
  // goes on from 300 at 1100.
  start_ = now + delay - stream_time_;
  if (!ended_) clock_ = clock;
  return start_;
}

void GraphPosition::Freeze() {
  std::lock_guard hold(mutex_);
  // Read before clock_ is cleared, or the time played since Run would be lost.
  stream_time_ = StreamTime();
  clock_ = nullptr;
}

void GraphPosition::End() {
  std::lock_guard hold(mutex_);
  stream_time_ = StreamTime();
  clock_ = nullptr;
  ended_ = true;
}

void GraphPosition::SetStop(REFERENCE_TIME stop) {
  std::lock_guard hold(mutex_);
  stop_ = stop < 0 ? INT64_MAX : stop;
}

REFERENCE_TIME GraphPosition::Get() {
  std::lock_guard hold(mutex_);
  // With a target of 500 and a stop at 400 this gives 500: a seek beyond the stop is kept.
  return std::max(target_, std::min(target_ + StreamTime(), stop_));
}

bool GraphPosition::ended() {
  std::lock_guard hold(mutex_);
  return ended_;
}

REFERENCE_TIME GraphPosition::target() {
  std::lock_guard hold(mutex_);
  return target_;
}

REFERENCE_TIME GraphPosition::StreamTime() {
  REFERENCE_TIME now = 0;
  if (!clock_ || FAILED(clock_->GetTime(&now))) return stream_time_;
  // Not before the time at which it was frozen: Run begins with a short delay.
  return std::max(stream_time_, now - start_);
}
