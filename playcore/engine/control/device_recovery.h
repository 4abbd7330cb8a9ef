// Brings the sound back when its device has failed: tries a new renderer until the device is
// there again, and tells the host's error listener of it.
#pragma once

#include <functional>
#include <memory>

#include "platform/base/task_runner.h"
#include "platform/base/time.h"
#include "playcore/engine/control/playback_control.h"
#include "playcore/include/media_error_event.h"

namespace playcore {

// One for each open. It belongs to the runner's thread, where it calls its actions.
class DeviceRecovery : public std::enable_shared_from_this<DeviceRecovery> {
 public:
  // The graph's event.
  struct Failure {
    LONG code;
    intptr_t param1;
    intptr_t param2;
  };
  struct Actions {
    std::function<PlaybackControl::Recovery()> try_once;
    std::function<void(LONG code)> give_up;
    // May give null.
    std::function<scoped_refptr<IMediaErrorEventSink>()> listener;
  };

  // A recovery that takes longer than `slow` is told as such.
  DeviceRecovery(intptr_t cookie, base::TimeDelta slow,
                 scoped_refptr<base::SequencedTaskRunner> runner, Actions actions);

  // False when that was the last failure which the settings allow.
  bool OnFailure(const Failure& failure);
  // The sound has got another renderer meanwhile.
  void DropRetries() { ++renderer_; }

 private:
  void PostRetry(const Failure& failure);
  void Retry(const Failure& failure);
  void TellListener();

  const intptr_t cookie_;
  const base::TimeDelta slow_;
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  const Actions actions_;
  int renderer_ = 0;
  int failures_ = 0;
  base::TimeTicks failed_at_;  // the last renderer that worked
  base::TimeTicks start_;      // null before the first retry
  bool told_start_ = false;
  bool told_slow_ = false;
};

}  // namespace playcore
