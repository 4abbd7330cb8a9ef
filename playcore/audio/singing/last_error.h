// The error code that a singer's host is told.
#pragma once

#include <cerrno>

namespace playcore {

// Right after a failure. Never 0, also when the failure wasn't the system's.
inline int LastError() { return errno != 0 ? errno : EIO; }

}  // namespace playcore
