// What a splitter offers beside the faces of every filter.
#pragma once

#include "platform/win32/unknown.h"

namespace playcore {

// Whether a splitter insists that the data begins in its format.
struct IMediaTypeDetecting : IUnknown {
  static constexpr IID kIid = GUID::Parse("93F59C44-AFFC-430D-944D-3C900CEE3F02");

  // E_NOTIMPL when the splitter knows only one way.
  virtual HRESULT SetDetecting(bool detecting) = 0;
  virtual bool IsDetecting() = 0;

 protected:
  ~IMediaTypeDetecting() = default;
};

// Pushes a piece of the file through the graph on the caller's own thread.
// Times are in units of 100 ns.
struct ISyncMediaDataPusher : IUnknown {
  static constexpr IID kIid = GUID::Parse("EE7C97FA-51C5-4C97-807E-FB98915A826C");

  // -1 is the beginning, or an open end. S_OK when the data reached `stop`,
  // S_FALSE when it ended before. E_FAIL unless the filter runs.
  virtual HRESULT PushRange(int64_t start, int64_t stop) = 0;
  // Before the graph starts: from now on the splitter has no threads and
  // delivers only what PushRange asks for. E_FAIL unless stopped.
  virtual HRESULT EnableSyncMode() = 0;

 protected:
  ~ISyncMediaDataPusher() = default;
};

}  // namespace playcore
