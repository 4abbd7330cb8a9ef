/*
 * Adds up how often and how long playback stalled and how many seconds were played, and exports
 * the sums as C functions. One lock guards all the counters, and callers get copies.
 */
#include "playcore/engine/control/playback_statistics.h"

#include "platform/base/at_exit.h"
#include "platform/base/native_library.h"
#include "playcore/include/core_player.h"

namespace playcore {

PlaybackStatistics* PlaybackStatistics::GetInstance() {
  return base::LazyInstance<PlaybackStatistics>::Get();
}

void PlaybackStatistics::StartStallTimer(base::TimeTicks now) {
  std::lock_guard hold(lock_);
  // A second start during a stall keeps the first time, so the whole stall is measured.
  if (stall_start_.is_null()) stall_start_ = now;
}

void PlaybackStatistics::StopStallTimer(base::TimeTicks now) {
  std::lock_guard hold(lock_);
  if (stall_start_.is_null()) return;
  int64_t waited = (now - stall_start_).InMilliseconds();
  stall_start_ = {};
  // Stalls of up to one second don't count, but the start is cleared before this, so the next one
  // is measured afresh.
  if (waited <= 1000) return;
  ++stalls_.count;
  stalls_.units += 800'000;
  stalls_.milliseconds += waited;
}

PlaybackStatistics::Stalls PlaybackStatistics::stalls() const {
  std::lock_guard hold(lock_);
  return stalls_;
}

void PlaybackStatistics::AddPlayedTime(double position) {
  std::lock_guard hold(lock_);
  double step = position - last_position_;
  // Larger steps and steps back are taken for jumps. From 10 to 10.5 adds 0.5, on to 60 adds
  // nothing, and 60.5 adds 0.5 again, as the last position is kept in either case.
  if (step > 0 && step < 2) played_seconds_ += step;
  last_position_ = position;
}

double PlaybackStatistics::played_seconds() const {
  std::lock_guard hold(lock_);
  return played_seconds_;
}

}  // namespace playcore

ZENMO_EXPORT void GetPlaybackStallStatistics(int64_t* units, int64_t* stalled_milliseconds,
                                             int* count) {
  // If one pointer is null, none of the values is written.
  if (!units || !stalled_milliseconds || !count) return;
  auto stalls = playcore::PlaybackStatistics::GetInstance()->stalls();
  *units = stalls.units;
  *stalled_milliseconds = stalls.milliseconds;
  *count = stalls.count;
}
ZENMO_ORDINAL(11, GetPlaybackStallStatistics)

ZENMO_EXPORT double* GetPlayedSeconds(double* seconds) {
  if (seconds) *seconds = playcore::PlaybackStatistics::GetInstance()->played_seconds();
  return seconds;
}
ZENMO_ORDINAL(12, GetPlayedSeconds)
