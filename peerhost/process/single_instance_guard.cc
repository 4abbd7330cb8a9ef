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
      if (IsLetGo(&main_form_, limits_.main_form)) return false;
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
