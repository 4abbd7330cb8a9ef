// The track list of a DSD file, or of a disc image with DSD audio.
#pragma once

#include "platform/win32/unknown.h"

struct ICDTrackInfoSink : IUnknown {
  // Tracks come in their order. The texts are valid during the call; the
  // duration is in units of 100 ns.
  virtual void OnTrack(int32_t index, int64_t duration, const wchar_t* title, const wchar_t* album,
                       const wchar_t* artist) = 0;

 protected:
  ~ICDTrackInfoSink() = default;
};

// Exported by the player core. On the caller's thread; `sink` may be null.
// False when the path holds no such tracks.
extern "C" bool GetCDTrackInfo(const wchar_t* path, ICDTrackInfoSink* sink);
