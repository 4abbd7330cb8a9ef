/*
 * Follows the system time until sound is queued, then what is heard of it. OnQueued begins a
 * segment; while the clock runs, the heard position moves with the system time, corrected by
 * OnPlayed, and never passes what the device has taken. Run, Pause and EndSegment call Advance
 * first, so that the time until then counts by the old state.
 */
#include "platform/sound/renderers/sound_clock.h"

#include <algorithm>

#include "platform/graph/system_time.h"

namespace sound {

SoundClock::SoundClock()
    : ImplementsOn("Sound clock", nullptr, nullptr), time_(SystemTime()), system_time_(time_) {}

SoundClock::~SoundClock() { StopServing(); }

REFERENCE_TIME SoundClock::TimeOf(int64_t frame) const {
  // Computed from the total, so rounding doesn't add up: 441 frames at 44100 Hz are 100000 units,
  // not 441 times 226.
  return begin_ + frame * kUnitsPerSecond / sample_rate_;
}

void SoundClock::Advance() {
  const REFERENCE_TIME now = SystemTime();
  const REFERENCE_TIME elapsed = now - system_time_;
  system_time_ = now;
  if (!start_ || !heard_) {
    if (!splitter_prebuffering_) time_ += elapsed;
    return;
  }
  // In the opposite order of OnPlayed: new frames never meet an old lead.
  const REFERENCE_TIME played = TimeOf(played_);
  heard_ = std::max(*heard_, std::min(now + lead_, played));
  time_ = std::max(time_, *start_ + *heard_);
  // With nothing queued left to hear, the clock would stand still, so the system time takes over
  // until OnQueued begins a new segment.
  if (splitter_blocked_ && *heard_ >= TimeOf(queued_)) heard_.reset();
}

HRESULT SoundClock::GetTime(REFERENCE_TIME* out) {
  if (!out) return E_POINTER;
  std::lock_guard hold(mutex_);
  Advance();
  *out = time_;
  return S_OK;
}

void SoundClock::SetSplitterBlocked(bool blocked) {
  std::lock_guard hold(mutex_);
  splitter_blocked_ = blocked;
}

void SoundClock::SetSplitterPrebuffering(bool prebuffering) {
  std::lock_guard hold(mutex_);
  Advance();
  splitter_prebuffering_ = prebuffering;
}

void SoundClock::Run(REFERENCE_TIME start) {
  std::lock_guard hold(mutex_);
  Advance();
  start_ = start;
  // Leaves out the time spent paused: 300 heard at system time 1000 gives a lead of -700, so at
  // 1050 it is 350.
  if (heard_) lead_ = *heard_ - system_time_;
}

void SoundClock::Pause() {
  std::lock_guard hold(mutex_);
  Advance();
  start_.reset();
}

void SoundClock::OnQueued(int64_t frames, int sample_rate, REFERENCE_TIME time) {
  std::lock_guard hold(mutex_);
  if (!heard_) {
    Advance();
    heard_ = begin_ = time;
    sample_rate_ = sample_rate;
    played_ = queued_ = 0;
  }
  queued_ += frames;
}

void SoundClock::OnPlayed(int64_t frames, base::TimeDelta latency) {
  lead_ = TimeOf(played_ + frames) - latency.InMicroseconds() * 10 - SystemTime();
  played_ += frames;
}

void SoundClock::EndSegment() {
  std::lock_guard hold(mutex_);
  Advance();
  heard_.reset();
}

std::optional<REFERENCE_TIME> SoundClock::Heard() {
  std::lock_guard hold(mutex_);
  Advance();
  return heard_;
}

base::TimeDelta SoundClock::Unheard() {
  std::lock_guard hold(mutex_);
  Advance();
  if (!heard_) return {};
  // Rounded up: 25 units left are 3 microseconds, and 1 unit isn't 0.
  return base::TimeDelta::FromMicroseconds((TimeOf(queued_) - *heard_ + 9) / 10);
}

}  // namespace sound
