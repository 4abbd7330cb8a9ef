// What a MediaSource asks of a stream whose reads may wait.
#pragma once

#include "platform/win32/unknown.h"

namespace playcore {

// From any thread.
struct IRevocableStream : IUnknown {
  static constexpr IID kIid = GUID::Parse("6C0B5E52-91D7-4A3E-B8F4-27A1D3C95E08");

  // An Abort that no ClearAbort takes back.
  virtual void CutOff() = 0;
  // After CutOff: returns when nothing of the host is read any more.
  virtual void WaitForLastRead() {}
  // Whether the latest read or seek wanted data that there is, and that can't be had. Splitters
  // take that for the end.
  virtual bool HasLastReadFailed() = 0;

 protected:
  ~IRevocableStream() = default;
};

}  // namespace playcore
