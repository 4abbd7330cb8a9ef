// A thread for the system's look-up of a name, which can't be interrupted.
#pragma once

#include <functional>

namespace zenmo {

// Nobody waits for the thread: `work` must own all that it touches. It may outlive the
// last object of the calling library, so that library is never unloaded afterwards.
// False when the system gives no thread.
bool StartLookupThread(const char* name, std::function<void()> work);

}  // namespace zenmo
