// Tells which place of the song is heard.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <utility>

#include "platform/base/ref_counted.h"
#include "platform/graph/interfaces.h"

namespace playcore {

struct SongTime {
  int64_t place = 0;  // in the song, in 100 ns
  bool runs = false;  // else it is paused, or waits for data
  int run = 0;        // another one after each pause and jump
};

// Nothing while no song plays.
using GetSongTime = std::function<std::optional<SongTime>()>;

// It follows the graph's clock. Any thread may call it.
class SongClock {
 public:
  // Stream time 0 is this place of the song.
  void NewSegment(int64_t start, scoped_refptr<IReferenceClock> clock) {
    std::lock_guard hold(mutex_);
    segment_start_ = time_.place = start;
    std::swap(clock_, clock);
    ++time_.run;
  }
  // The clock counts stream time from `base_time`.
  void Run(int64_t base_time) {
    std::lock_guard hold(mutex_);
    base_time_ = base_time;
    is_stopped_ = false;
    time_.runs = true;
    ++time_.run;
  }
  void Pause() {
    std::lock_guard hold(mutex_);
    Advance();
    is_stopped_ = time_.runs = false;
  }
  void Stop() {
    std::lock_guard hold(mutex_);
    is_stopped_ = true;
    time_.runs = false;
  }

  std::optional<SongTime> Now() {
    std::lock_guard hold(mutex_);
    Advance();
    return is_stopped_ ? std::nullopt : std::optional(time_);
  }

 private:
  void Advance() {
    int64_t now = 0;
    if (!time_.runs || !clock_ || FAILED(clock_->GetTime(&now))) return;
    time_.place = segment_start_ + std::max<int64_t>(now - base_time_, 0);
  }

  std::mutex mutex_;
  bool is_stopped_ = true;
  SongTime time_;
  int64_t segment_start_ = 0;
  int64_t base_time_ = 0;
  scoped_refptr<IReferenceClock> clock_;
};

}  // namespace playcore
