// How a splitter of another library survives processor faults as the player's own do.
#pragma once

#include <functional>

#include "platform/win32/unknown.h"

// The source filter's pin answers for it. A splitter's threads run the host's reads
// and effects: they do that through here.
struct IFaultTranslator : IUnknown {
  static constexpr IID kIid = GUID::Parse("3E9A7C14-52D8-4B6F-9A03-C81F6D27B4E5");

  // Runs `work` on the calling thread. False when a processor fault has ended it, as
  // an exception would; the host's exception sink has then heard of it.
  virtual bool RunTranslated(const std::function<void()>& work) = 0;

 protected:
  ~IFaultTranslator() = default;
};
