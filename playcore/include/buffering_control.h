// How much of a song is read but not played yet, and when a slow stream has to
// pause for more.
#pragma once

#include <cstdint>

#include "platform/win32/unknown.h"

// Called on the splitter's threads: implementations only post.
struct IBufferingEventListener : IUnknown {
  virtual void BufferingStarted() = 0;
  virtual void BufferingStopped() = 0;

 protected:
  ~IBufferingEventListener() = default;
};

// Times are in units of 100 ns. From any thread.
struct IBufferingControl : IUnknown {
  static constexpr IID kIid = GUID::Parse("590AECD3-7BE4-4408-AC73-3298EE1F33A2");

  // What has to be buffered before the sound goes on after a stall.
  virtual int64_t GetBufferingDuration() = 0;
  virtual int64_t GetBufferedDuration() = 0;
  virtual int64_t GetTotalDuration() = 0;
  // What is read ahead after a seek, before the first packet goes out.
  virtual int64_t GetPrebufferDuration() = 0;
  // For all splitters. At least 4 s: a smaller value sets these and answers
  // E_INVALIDARG.
  virtual HRESULT SetBufferingDuration(int64_t duration) = 0;
  // The listener isn't counted: take it away with null before it goes. Once that
  // returns it isn't called any more. A stream that is wholly available keeps none.
  virtual void SetListener(IBufferingEventListener* listener) = 0;

 protected:
  ~IBufferingControl() = default;
};
