// Tells an underrun from a device that is gone.
#pragma once

#include <thread>

#include "platform/base/time.h"
#include "platform/sound/alsa/quiet_alsa.h"

namespace sound {

// For the thread of one stream. A sound server that has ended answers every call with an error,
// and ALSA's own recovery from it works each time.
class AlsaRecovery {
 public:
  // Some sound went through.
  void OnProgress() { failing_ = false; }

  // An underrun, an overrun or a sleeping machine is over when it returns true. False when the
  // device is lost: also after half a second of nothing but errors.
  bool Recover(snd_pcm_t* pcm, int error) {
    const base::TimeTicks now = base::TimeTicks::Now();
    if (!failing_) first_error_ = now;
    if (now - first_error_ >= base::TimeDelta::FromMilliseconds(500)) return false;
    if (failing_) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    failing_ = true;
    return snd_pcm_recover(pcm, error, /*silent=*/1) >= 0;
  }

 private:
  bool failing_ = false;
  base::TimeTicks first_error_;
};

}  // namespace sound
