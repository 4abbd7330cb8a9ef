// What the example player prints about a song.
#pragma once

#include <cstdint>

#include "playcore/include/play_info.h"

// Times are in units of 100 ns. Positions and waits overwrite each other on one line.
class StatusLines {
 public:
  void PrintOpened(const PlayInfo& info);
  // Once a second.
  void PrintPosition(int64_t position);
  void PrintWaiting(int64_t percent);
  void set_duration(int64_t duration) { duration_ = duration; }

 private:
  int64_t duration_ = 0;
  int64_t printed_second_ = -1;
};
