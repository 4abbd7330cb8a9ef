// Keeps a recorded voice in step with its song.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <optional>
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
    if (song.run != std::exchange(run_, song.run) || resumes) {
      settled_ = 0;
      off_since_.reset();
    }
    settled_ += length;

    const int64_t error = song.place - end;
    const bool settles = settled_ <= kSettling;
    if (std::abs(error) <= (settles ? kTolerance : 2 * kTolerance)) {
      off_since_.reset();
      return 0;
    }
    if (!off_since_) off_since_ = song.place;
    // On a busy machine the voice comes late and then at once, and the song's clock stands and
    // then jumps: both make up for it.
    if (song.place - *off_since_ >= kPatience) settled_ = 0;
    return settles ? std::max(error, -length) : 0;
  }

 private:
  static constexpr int64_t kTolerance = kUnitsPerSecond / 50;
  static constexpr int64_t kSettling = 3 * kUnitsPerSecond / 10;
  static constexpr int64_t kPatience = kUnitsPerSecond;

  int run_ = 0;
  int64_t settled_ = 0;               // the voice since the last stop
  std::optional<int64_t> off_since_;  // the song's place when the voice left its own
};

}  // namespace playcore
