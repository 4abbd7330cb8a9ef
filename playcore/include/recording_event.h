// What a host hears of a recording that it has started.
#pragma once

#include "platform/win32/unknown.h"

// Valid during the call that brings it; no reference keeps it.
struct IAsyncEvent : IUnknown {
  // The id of the recording.
  virtual HRESULT GetCookie(int* id) = 0;
  // How much has been recorded, in units of 100 ns. It stands still once the file can't
  // take any more, as on a full disk.
  virtual HRESULT GetTime(int64_t* time) = 0;
  // S_OK when the recording has reached its longest duration and is complete, S_FALSE
  // for all other events.
  virtual HRESULT IsFinal() = 0;

 protected:
  ~IAsyncEvent() = default;
};

// Called for each block of sound, on the thread that processes it: it returns soon.
struct IAsyncEventSink : IUnknown {
  virtual HRESULT OnEvent(IAsyncEvent* event) = 0;

 protected:
  ~IAsyncEventSink() = default;
};
