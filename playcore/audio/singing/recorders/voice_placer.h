// Keeps a recorded voice in step with its song.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <utility>

#include "platform/graph/media_time.h"
#include "playcore/audio/song_clock.h"

namespace playcore {

// Blocks of voice follow each other without a gap while the song runs. Where either of them has
// stopped, the next block is brought to its place in the song. All times are in 100 ns.
class VoicePlacer {
 public:
  // For a block that is `length` long, was complete when the listener was at `song`, and would
  // end at the place `end`: how much silence belongs before it or, below 0, how much of its
  // beginning is to be left out. The first block after a pause of the recording `resumes`.
  int64_t Correct(int64_t end, int64_t length, const SongTime& song, bool resumes) {
    if (!song.runs) return -length;  // its place was sung already, or will be
    if (song.run != std::exchange(run_, song.run) || resumes) settled_ = error_ = 0;
    settled_ += length;

    const int64_t error = song.place - end;
    const bool settles = settled_ <= kSettling;
    const int64_t tolerance = settles ? kTolerance : 2 * kTolerance;
    if (std::abs(error) <= tolerance) {
      error_ = 0;
      return 0;
    }
    // On a busy machine the voice comes late and then at once, and the song's clock stands and
    // then jumps: both make up for it. Only an error that stays the same needs a correction.
    if (std::abs(error - error_) > tolerance) {
      error_ = error;
      error_since_ = song.place;
    }
    if (song.place - error_since_ >= kPatience) settled_ = 0;
    const int64_t correction = settles ? std::max(error, -length) : 0;
    error_ -= correction;
    return correction;
  }

 private:
  static constexpr int64_t kTolerance = kUnitsPerSecond / 50;
  static constexpr int64_t kSettling = 3 * kUnitsPerSecond / 10;
  static constexpr int64_t kPatience = kUnitsPerSecond / 5;

  int run_ = 0;
  int64_t settled_ = 0;      // the voice since the last stop
  int64_t error_ = 0;        // 0 while the voice is in its place
  int64_t error_since_ = 0;  // a place of the song
};

}  // namespace playcore
