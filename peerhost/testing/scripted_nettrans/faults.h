// Crashes on demand, for the tests of the crash handler.
#pragma once

#include "platform/base/values.h"

// Does what the script's object "fault" says, on threads of its own; nothing without one.
//   "kind": "write"      WriteThroughNull, called by CallerOfTheFault
//           "call"       a call through a null pointer
//           "divide", "illegal", "bus", "throw", "double free", "overflow"
//           "lost"       a jump to 0 without a stack
//   "threads": 8         so many fault together; 0 is the calling thread
//   "library": "/x.so"   the fault is WriteThroughNull of this copy of the core
//   "noPtrace": true     the system refuses ptrace to whatever those threads start
//   "noDescriptors": true   all are used up first
// The variable scripted_heap_text then points to "text on the heap".
void FaultAsScripted(const base::DictionaryValue& script);
