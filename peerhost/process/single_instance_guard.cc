#include "peerhost/process/single_instance_guard.h"

#include <signal.h>
#include <unistd.h>

namespace {

constexpr base::TimeDelta kTransferLimit = base::TimeDelta::FromMilliseconds(100);
constexpr base::TimeDelta kProbeLimit = base::TimeDelta::FromMilliseconds(10);

bool IsTaken(NamedMutex* mutex) {
  const bool taken = mutex->Wait(kProbeLimit) == NamedMutex::kTimedOut;
  mutex->Release();
  return taken;
}

// True when its holder let it go, rather than kept it or died.
bool IsLetGo(NamedMutex* mutex, base::TimeDelta limit) {
  const bool let_go = mutex->Wait(limit) == NamedMutex::kObtained;
  mutex->Release();
  return let_go;
}

}  // namespace

bool SingleInstanceGuard::Acquire() {
  while (!WaitForTransfer()) {
    const bool main_form_taken = IsTaken(&main_form_);
    const bool destroy_taken = IsTaken(&destroy_);
    if (main_form_taken) {
      // A service that is ending makes room for the player that comes back at once.
      NamedMutex::WaitResult main_form = NamedMutex::kTimedOut;
      const base::TimeTicks end = base::TimeTicks::Now() + limits_.main_form;
      while (main_form == NamedMutex::kTimedOut && base::TimeTicks::Now() < end) {
        if (WaitForTransfer()) return true;
        main_form = main_form_.Wait(base::TimeDelta());
        main_form_.Release();
      }
      if (main_form == NamedMutex::kObtained) return false;  // let go, not abandoned
      KillOtherInstances();
    } else if (destroy_taken) {
      if (!IsLetGo(&destroy_, limits_.destroy)) KillOtherInstances();
    } else {
      return false;
    }
  }
  return true;
}

bool SingleInstanceGuard::WaitForTransfer() {
  return transfer_.Wait(kTransferLimit) != NamedMutex::kTimedOut;
}

void SingleInstanceGuard::KillOtherInstances() {
  const pid_t other = transfer_.GetHolder();
  if (other != 0 && other != getpid()) kill(other, SIGKILL);
}
