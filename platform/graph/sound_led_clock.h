// What a splitter tells a graph's clock that follows the sound.
#pragma once

#include "common/unknown.h"
#include "platform/graph/interfaces.h"

// Such a clock stands still while its renderer waits for sound. Where a sound track
// pauses or ends before the picture does, the splitter would wait for the picture,
// the picture for the clock, and the clock for the splitter.
struct ISoundLedClock : IUnknown {
  static constexpr IID kIid = GUID::Parse("6C1D0B52-8E47-4A39-B5D1-3F72A9C4E806");

  // True while the splitter has no sound to give, and can't read on before another
  // track has moved: the clock then doesn't wait for sound. Any thread.
  virtual void SetSplitterBlocked(bool blocked) = 0;
  // True while the splitter waits for the first data of a run: the clock stands still
  // then too, although no sound has begun. Any thread.
  virtual void SetSplitterPrebuffering(bool prebuffering) = 0;

 protected:
  ~ISoundLedClock() = default;
};

// The splitter's clock, if it is of that kind.
inline scoped_refptr<ISoundLedClock> SoundLedClockOf(IBaseFilter* splitter) {
  scoped_refptr<IReferenceClock> clock;
  splitter->GetSyncSource(clock.Receive());
  return zenmo::Query<ISoundLedClock>(clock);
}

inline void TellClockIfPrebuffering(IBaseFilter* splitter, bool prebuffering) {
  if (auto clock = SoundLedClockOf(splitter)) clock->SetSplitterPrebuffering(prebuffering);
}

inline void TellClockIfBlocked(IBaseFilter* splitter, bool blocked) {
  if (auto clock = SoundLedClockOf(splitter)) clock->SetSplitterBlocked(blocked);
}
