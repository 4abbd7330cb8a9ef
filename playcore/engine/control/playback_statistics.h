// How much has been played, and how often a song had to wait, over all players
// of the process.
#pragma once

#include <cstdint>
#include <mutex>

#include "platform/base/time.h"

namespace playcore {

// Any thread.
class PlaybackStatistics {
 public:
  struct Stalls {
    int64_t units = 0;  // 800,000 for each stall
    int64_t milliseconds = 0;
    int count = 0;
  };

  static PlaybackStatistics* GetInstance();

  // Around each wait; one begins until it ends. Up to a second is no stall.
  void StartStallTimer(base::TimeTicks now = base::TimeTicks::Now());
  void StopStallTimer(base::TimeTicks now = base::TimeTicks::Now());
  Stalls stalls() const;

  // A position in seconds. Steps of less than 2 seconds forward count.
  void AddPlayedTime(double position);
  double played_seconds() const;

 private:
  mutable std::mutex lock_;
  base::TimeTicks stall_start_;  // null outside a wait
  Stalls stalls_;
  double last_position_ = 0;
  double played_seconds_ = 0;
};

}  // namespace playcore
