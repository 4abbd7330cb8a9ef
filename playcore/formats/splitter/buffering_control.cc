/*
 * Weighs how much of the reference stream is read but not yet played, and tells one listener when
 * that runs low and when it is enough again. The span is the sum of two stretches, demuxed minus
 * delivered and pre-buffered minus consumed. A delivery shrinks it and may start buffering in
 * CheckUnderrun; new demuxed time, full queues, a reset or the end of the stream stop it. The
 * listener is called with mutex_ held, so it must not call SetListener from there.
 */
#include "playcore/formats/splitter/buffering_control.h"

#include <algorithm>

#include "playcore/include/player_settings.h"

namespace playcore {
namespace {

constexpr int64_t kUnderrun = 6'000'000;
constexpr int64_t kShortestBuffer = 40'000'000;
constexpr int64_t kPrebufferAfterStalls = 10'000'000;

int64_t Units(base::TimeDelta span) { return span.InMicroseconds() * 10; }

}  // namespace

int64_t BufferingControl::GetBufferingDuration() {
  const PlayerSettings* settings = PlayerSettings::GetInstance();
  // The first stall still goes by the initial setting; from the second counted one on, the full
  // buffer setting applies.
  return Units(stalls_ <= 1 ? settings->GetInitialBufferDuration() : settings->GetBufferDuration());
}

int64_t BufferingControl::GetBufferedDuration() {
  return demuxed_ - delivered_ + pre_buffered_ - consumed_;
}

int64_t BufferingControl::GetPrebufferDuration() {
  if (stalls_ > 1) return kPrebufferAfterStalls;
  return Units(PlayerSettings::GetInstance()->GetInitialBufferDuration());
}

HRESULT BufferingControl::SetBufferingDuration(int64_t duration) {
  const int64_t units = std::max(duration, kShortestBuffer);
  PlayerSettings::GetInstance()->SetBufferDuration(base::TimeDelta::FromMicroseconds(units / 10));
  return duration < kShortestBuffer ? E_INVALIDARG : S_OK;
}

void BufferingControl::SetListener(IBufferingEventListener* listener) {
  // Null passes even for a complete stream, so a listener can be taken away at any time.
  if (listener && !IsStreamIncomplete()) return;
  std::lock_guard hold(mutex_);
  listener_ = listener;
}

void BufferingControl::CheckUnderrun() {
  std::lock_guard hold(mutex_);
  // A seek counts as an underrun however much is buffered, but full queues rule one out.
  if (!listener_ || queues_full_ || (GetBufferedDuration() >= kUnderrun && !seeking_)) return;
  if (!buffering_ && !end_of_stream_) listener_->BufferingStarted();
  ++stalls_;
  buffering_ = true;
}

void BufferingControl::UpdateDemuxedTime(int64_t stop) {
  demuxed_ = stop;
  std::lock_guard hold(mutex_);
  if (buffering_ && GetBufferedDuration() > GetBufferingDuration()) StopBufferingLocked();
}

void BufferingControl::UpdateDeliveredTime(int64_t stop) {
  delivered_ = stop;
  CheckUnderrun();
}

void BufferingControl::SetQueuesFull(bool full) {
  std::lock_guard hold(mutex_);
  queues_full_ = full;
  if (full && buffering_) StopBufferingLocked();
}

void BufferingControl::Reset() {
  std::lock_guard hold(mutex_);
  queues_full_ = false;
  // Sends a stop even when no start went before it. stalls_ stays, so the marks reached by earlier
  // stalls still hold in the next run.
  StopBufferingLocked();
  end_of_stream_ = false;
  demuxed_ = delivered_ = consumed_ = pre_buffered_ = 0;
}

void BufferingControl::OnNewSegment() {
  std::lock_guard hold(mutex_);
  end_of_stream_ = false;
  // The pre-buffered stretch is left alone and still counts in GetBufferedDuration.
  demuxed_ = delivered_ = 0;
}

void BufferingControl::OnEndOfStream() {
  std::lock_guard hold(mutex_);
  end_of_stream_ = true;
  StopBufferingLocked();
}

void BufferingControl::StopBufferingLocked() {
  buffering_ = false;
  if (listener_) listener_->BufferingStopped();
}

}  // namespace playcore
