// Failures in more detail than a player's sink gets them.
#pragma once

#include "platform/win32/unknown.h"

// Called on the player's own thread; no call may release the player.
struct IMediaErrorEventSink : IUnknown {
  // Not for media that the player doesn't recognise.
  virtual void OnOpenFailure(intptr_t cookie, HRESULT result) = 0;
  // The sound device or another part of a playback has failed. `code` and the
  // parameters are those of the graph's event.
  virtual void OnPlaybackFailure(intptr_t cookie, LONG code, intptr_t param1, intptr_t param2) = 0;
  // Once for an open: after the first attempt to go on, and when that has taken
  // 5 seconds.
  virtual void OnRecoveryStarted(intptr_t cookie) = 0;
  virtual void OnRecoverySlow(intptr_t cookie) = 0;

 protected:
  ~IMediaErrorEventSink() = default;
};

// The player object answers it.
struct IMediaErrorEvent : IUnknown {
  static constexpr IID kIid = GUID::Parse("F10AF13F-46DC-4DD1-A407-BD7B689A89DF");

  // Keeps a reference on the listener, in place of the one before; null for
  // none.
  virtual bool OnMediaErrorEvent(IMediaErrorEventSink* listener) = 0;

 protected:
  ~IMediaErrorEvent() = default;
};
