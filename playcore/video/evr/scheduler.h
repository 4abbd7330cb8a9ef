// The presenter's thread, "evr_present_schedule": it pulls pictures from the mixer into
// free samples, and shows each when the clock has reached its time. It drops none: a late
// one is shown at once.
#pragma once

#include <atomic>
#include <functional>
#include <optional>

#include "playcore/common/se_translated_thread.h"
#include "playcore/video/evr/presenter_engine.h"

namespace playcore {

enum PRESENT_STATE {
  PRESENT_STATE_STARTED,
  PRESENT_STATE_STOPPED,
  PRESENT_STATE_PAUSED,
  PRESENT_STATE_SHUTDOWN,
};

// The work is done in passes: pull what there is, show what is due. A pass follows the
// start, each input notice, each shown picture and the wait for an early one; at most one
// is pending. Unless the presenter is started a pass does nothing, and the thread sleeps.
//
// Start, Stop and SetServices belong to the graph's thread; any thread may call the rest.
// A pass holds the lock from its first pull to its last picture, and calls the engine, the
// mixer, the clock and both callbacks inside it.
class Scheduler {
 public:
  // The failure that ended a pull, and how many pictures the pass has pulled.
  using OnMixerResult = std::function<void(HRESULT result, unsigned produced)>;
  using GetState = std::function<PRESENT_STATE()>;

  Scheduler(PresenterEngine* engine, OnMixerResult on_mixer_result, GetState get_state);
  ~Scheduler() { Stop(); }

  // Null for none. False unless the thread and the presenter are stopped.
  bool SetServices(scoped_refptr<IMFTransform> mixer);
  // No wait lasts longer than a frame. With the numerator 0 nothing is waited for.
  void SetFrameRate(uint32_t numerator, uint32_t denominator);

  // E_FAIL without a clock, or when the system gives no thread.
  HRESULT Start(scoped_refptr<IMFClock> clock);
  // Waits for the thread. The queue stays.
  void Stop();
  void Flush();
  // Has the mixer draw the picture that is shown and those that wait anew: it darkens them
  // for a pause.
  void Redraw();
  // The mixer has a picture. The first one after a flush while paused is shown at once, on
  // the caller's thread. Does nothing unless the thread runs.
  void ProcessInputNotify();

  // Waits for a pass that is under way: a picture counts from the moment it is pulled.
  bool IsQueueEmpty();

 private:
  // All under the lock.
  void RequestPass(base::TimeDelta delay);
  void ProcessOutput();
  void ScheduleSample();
  void PresentFirst();
  base::TimeDelta GetTimeUntilPresentation(IMFSample* sample) const;

  void ProcessLoop(uint64_t request);

  PresenterEngine* const engine_;
  const OnMixerResult on_mixer_result_;
  const GetState get_state_;
  std::atomic<int64_t> frame_duration_{0};  // microseconds

  base::Lock queue_lock_;  // for what follows
  scoped_refptr<IMFTransform> mixer_;
  scoped_refptr<IMFClock> clock_;
  std::deque<scoped_refptr<IMFSample>> queue_;
  bool flushed_ = false;
  scoped_refptr<base::SequencedTaskRunner> runner_;  // while the thread runs
  uint64_t last_request_ = 0;                        // the tasks of earlier ones do nothing
  std::optional<base::TimeTicks> pending_pass_;      // when it is due

  SETranslatedThread thread_{"evr_present_schedule"};
};

}  // namespace playcore
