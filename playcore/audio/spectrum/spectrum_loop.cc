/*
 * Shows frames in a chain of turns on its own thread: a turn waits for the next frame's time,
 * computes and emits it, and posts its successor. turning_ keeps a second chain from starting, and
 * the chain ends at the first turn that finds the loop disabled or paused.
 */
#include "playcore/audio/spectrum/spectrum_loop.h"

#include <utility>

#include "playcore/common/structured_exception.h"

namespace playcore {

using base::TimeDelta;

// A frame further away than this is waited for in several turns, between which
// a pause or a seek is noticed.
constexpr TimeDelta kLongestWait = TimeDelta::FromMilliseconds(100);
constexpr TimeDelta kIdleDelay = TimeDelta::FromMilliseconds(5);

SpectrumLoop::~SpectrumLoop() {
  // SetEnabled has released the lock before the thread is stopped, so a running turn can still
  // take it and finish.
  SetEnabled(false);
  thread_.Stop();
}

void SpectrumLoop::SetEnabled(bool enabled) {
  base::AutoLock hold(lock_);
  if (enabled == enabled_) return;
  // The thread starts with the first enabling and outlives later switching. If it can't start, the
  // loop stays disabled.
  if (enabled && !thread_.IsRunning() && !thread_.Start()) return;
  enabled_ = enabled;
  buffer_.Set(enabled ? std::make_shared<ASPBuffer>() : nullptr);
  StartTurnsLocked();
}

void SpectrumLoop::Run(int64_t base_time) {
  base::AutoLock hold(lock_);
  base_time_ = base_time;
  paused_ = false;
  StartTurnsLocked();
}

void SpectrumLoop::Pause() {
  base::AutoLock hold(lock_);
  paused_ = true;
}

void SpectrumLoop::SetClock(scoped_refptr<IReferenceClock> clock) {
  base::AutoLock hold(lock_);
  std::swap(clock_, clock);
}

void SpectrumLoop::Reset() {
  if (const auto buffer = buffer_.Get()) buffer->Reset();
}

bool SpectrumLoop::IsActive() {
  base::AutoLock hold(lock_);
  return enabled_ && !paused_;
}

void SpectrumLoop::StartTurnsLocked() {
  if (turning_ || !enabled_ || paused_) return;
  turning_ = thread_.message_loop()->PostTask(FROM_HERE, [this] { Turn(); });
}

void SpectrumLoop::Turn() {
  {
    base::AutoLock hold(lock_);
    // Cleared under the lock that StartTurnsLocked needs: a Run before this is seen here, and a
    // later one posts a new chain.
    turning_ = enabled_ && !paused_;
    if (!turning_) return;
  }
  bool busy = false;
  try {
    busy = ShowNextFrame();
  } catch (const StructuredException& fault) {
    ReportException(fault);
  }
  base::MessageLoop::current()->PostDelayedTask(
      FROM_HERE, [this] { Turn(); }, busy ? TimeDelta() : kIdleDelay);
}

bool SpectrumLoop::ShowNextFrame() {
  // This reference keeps the buffer alive if the loop is disabled during the wait.
  const std::shared_ptr<ASPBuffer> buffer = buffer_.Get();
  const std::optional<int64_t> due = buffer ? buffer->NextFrameTime() : std::nullopt;
  if (!due || !WaitUntil(*due)) return false;
  // A pause or a seek may have come meanwhile.
  if (!IsActive() || buffer->NextFrameTime() != due || !buffer->Read(&frame_)) return false;
  analyzer_.Compute(frame_);
  signal_.Emit(analyzer_.bands(), analyzer_.channels(), analyzer_.bins());
  return true;
}

bool SpectrumLoop::WaitUntil(int64_t stream_time) {
  scoped_refptr<IReferenceClock> clock;
  int64_t base_time;
  {
    base::AutoLock hold(lock_);
    clock = clock_;
    base_time = base_time_;
  }
  // Must come before AdviseTime, which may signal at once for a time already past.
  wake_.Reset();
  intptr_t cookie = 0;
  if (!clock || FAILED(clock->AdviseTime(base_time, stream_time, &wake_, &cookie))) return false;
  const bool due = wake_.TimedWait(kLongestWait);
  if (!due) clock->Unadvise(cookie);
  return due;
}

}  // namespace playcore
