#pragma once

#include "platform/base/at_exit.h"
#include "platform/base/lock.h"

namespace playcore {

// Keeps apart the two things that a process does to its sound devices when players are
// made: listing them, and resetting the volume.
inline base::Lock& GetSetupLock() { return *base::LazyInstance<base::Lock>::Get(); }

}  // namespace playcore
