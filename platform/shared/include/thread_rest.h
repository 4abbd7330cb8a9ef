// Makes a thread of this process rest, wherever it is.
//
// Linux can't suspend one thread, so a rest is a real-time signal whose handler sleeps.
// The thread wakes by itself: a lock that it holds, even the heap's, is only held for
// longer. A rest may end the thread's own sleeps and polls with EINTR, and a thread
// that blocks the signal doesn't rest. Threads are named by their gettid.
#pragma once

#include "platform/win32/types.h"

extern "C" {
// For so long from now. False when the process has no such thread, or no free signal.
BOOL RestThread(DWORD thread, DWORD milliseconds);
// Ends its rest, if it has one. Takes no lock and allocates nothing.
void WakeThread(DWORD thread);
}
