// Shows the sound as spectrum frames, each at the moment when its last sample
// is heard.
//
// It has a buffer that the streaming thread fills, the graph's clock, and the
// thread "ASPManager", which waits for each frame's time, computes it and emits
// it. Without sound, or while paused, nothing is emitted.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/base/lock.h"
#include "platform/graph/interfaces.h"
#include "playcore/audio/asp_buffer.h"
#include "playcore/audio/shared_slot.h"
#include "playcore/audio/spectrum/spectrum_analyzer.h"
#include "playcore/common/se_translated_thread.h"
#include "playcore/common/signal.h"

namespace playcore {

class SpectrumLoop {
 public:
  using Signal = playcore::Signal<const float**, int, int>;

  SpectrumLoop() = default;
  SpectrumLoop(const SpectrumLoop&) = delete;
  SpectrumLoop& operator=(const SpectrumLoop&) = delete;
  ~SpectrumLoop();

  // Emits (spectra, channels, values in each) on the loop's thread, with no
  // lock held.
  Signal& signal() { return signal_; }

  // --- Any thread. ---
  void SetEnabled(bool enabled);
  // The clock counts stream time from `base_time`.
  void Run(int64_t base_time);
  void Pause();
  void SetClock(scoped_refptr<IReferenceClock> clock);

  // --- The streaming thread. ---
  // Null while disabled.
  std::shared_ptr<ASPBuffer> buffer() const { return buffer_.Get(); }
  // Forgets what has not been shown.
  void Reset();

 private:
  bool IsActive();
  void StartTurnsLocked();
  // Shows a frame if one comes due soon, and posts the next turn.
  void Turn();
  bool ShowNextFrame();
  // False when the time is still far, or nobody can tell it.
  bool WaitUntil(int64_t stream_time);

  Signal signal_;
  SharedSlot<std::shared_ptr<ASPBuffer>> buffer_;

  base::Lock lock_;  // taken before the buffer's, never held in a wait
  bool enabled_ = false;
  bool paused_ = true;
  bool turning_ = false;  // a turn is posted or runs
  int64_t base_time_ = 0;
  scoped_refptr<IReferenceClock> clock_;

  // The thread's own.
  SpectrumAnalyzer analyzer_;
  ASPBuffer::Frame frame_;
  base::WaitableEvent wake_{true, false};

  SETranslatedThread thread_{"ASPManager"};
};

}  // namespace playcore
