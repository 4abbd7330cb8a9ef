// What a host learns about a processor fault in one of the player's threads.
// The player survives it; the host may write a report.
//
//   SetExceptionSink(&sink);     before playing
//   ClearExceptionSink(&sink);   after the last player has been released
//
// A host with signal handlers of its own, for crash reports, sets them before it makes its
// first player. They still get the faults of all other threads.
#pragma once

#include <sys/ucontext.h>

#include "platform/win32/unknown.h"

inline constexpr DWORD EXCEPTION_ACCESS_VIOLATION = 0xC0000005;
inline constexpr DWORD EXCEPTION_ILLEGAL_INSTRUCTION = 0xC000001D;
inline constexpr DWORD EXCEPTION_FLT_INVALID_OPERATION = 0xC0000090;
inline constexpr DWORD EXCEPTION_INT_DIVIDE_BY_ZERO = 0xC0000094;

struct EXCEPTION_RECORD {
  DWORD ExceptionCode;
  void* ExceptionAddress;  // of the instruction
  void* DataAddress;       // that it couldn't use, for an access violation
};

// The general registers at the fault; there are no floating-point ones.
using CONTEXT = mcontext_t;

struct EXCEPTION_POINTERS {
  EXCEPTION_RECORD* ExceptionRecord;
  CONTEXT* ContextRecord;
};

struct IExceptionRecord : IUnknown {
  // Valid as long as the record.
  virtual EXCEPTION_POINTERS* GetExceptionPointers() = 0;

 protected:
  ~IExceptionRecord() = default;
};

struct IExceptionSink : IUnknown {
  // Called on the thread that had the fault. The sink may keep the record.
  virtual void OnException(IExceptionRecord* record) = 0;

 protected:
  ~IExceptionSink() = default;
};

extern "C" {
// 8: takes a reference, and returns what AddRef says. A sink that was there
// before is replaced and keeps its reference until it is given back.
ULONG SetExceptionSink(IExceptionSink* sink);
// 9: nobody is told any more, and `sink` loses its reference.
ULONG ClearExceptionSink(IExceptionSink* sink);
}
