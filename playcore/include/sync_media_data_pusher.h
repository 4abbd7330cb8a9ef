// The face of every splitter, also of the codec library's, for decoding without threads.
#pragma once

#include "platform/win32/unknown.h"

// Pushes a piece of the file through the graph on the caller's own thread.
// Times are in units of 100 ns.
struct ISyncMediaDataPusher : IUnknown {
  static constexpr IID kIid = GUID::Parse("EE7C97FA-51C5-4C97-807E-FB98915A826C");

  // -1 is the beginning, or an open end. S_OK when the data reached `stop`, S_FALSE when it
  // ended before. E_FAIL unless the filter runs, E_INVALIDARG for an empty range; a failure
  // downstream ends the push, and is its result.
  virtual HRESULT PushRange(int64_t start, int64_t stop) = 0;
  // Before the graph starts: from now on the splitter has no threads and
  // delivers only what PushRange asks for. E_FAIL unless stopped.
  virtual HRESULT EnableSyncMode() = 0;

 protected:
  ~ISyncMediaDataPusher() = default;
};
