// A graph's clock that follows what is heard.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "platform/graph/base_reference_clock.h"
#include "platform/graph/sound_led_clock.h"

namespace sound {

// While a running renderer is inside a segment of sound, the clock moves with the
// frames that the device plays, and stands still when there are none. At all other
// times it runs with the system's time, unless the splitter prebuffers. It never steps back: when
// it is ahead of the sound, it waits for it.
//
// Any thread may call it. OnPlayed takes no lock.
class SoundClock
    : public zenmo::ImplementsOn<base_classes_port::BaseReferenceClock, ISoundLedClock> {
 public:
  SoundClock();
  ~SoundClock() override;

  HRESULT GetTime(REFERENCE_TIME* out) override;
  void SetSplitterBlocked(bool blocked) override;
  void SetSplitterPrebuffering(bool prebuffering) override;

  // The renderer's state. Stream time is 0 at `start`.
  void Run(REFERENCE_TIME start);
  void Pause();

  // Before frames are queued for the device. Outside a segment they begin one, at
  // the stream time `time`.
  void OnQueued(int64_t frames, int sample_rate, REFERENCE_TIME time);
  // The device has taken frames; the last of them is heard after `latency`.
  void OnPlayed(int64_t frames, base::TimeDelta latency);
  // The last sample has been heard, or the queue was emptied.
  void EndSegment();

  // The stream time that is being heard. None outside a segment.
  std::optional<REFERENCE_TIME> Heard();
  // How long what was queued will still be heard.
  base::TimeDelta Unheard();

 private:
  REFERENCE_TIME TimeOf(int64_t frame) const;
  // Under the lock: brings the times up to date.
  void Advance();

  // The device's thread uses these, too.
  std::atomic<REFERENCE_TIME> begin_{0};
  std::atomic<int> sample_rate_{1};
  std::atomic<int64_t> played_{0};  // frames of the segment
  // The stream time that is heard, less the system's time, while the sound lasts.
  std::atomic<REFERENCE_TIME> lead_{0};

  std::mutex mutex_;  // for the rest
  REFERENCE_TIME time_;
  REFERENCE_TIME system_time_;           // of the last Advance
  std::optional<REFERENCE_TIME> start_;  // while running
  std::optional<REFERENCE_TIME> heard_;  // inside a segment
  int64_t queued_ = 0;                   // frames of the segment
  bool splitter_blocked_ = false;
  bool splitter_prebuffering_ = false;
};

}  // namespace sound
