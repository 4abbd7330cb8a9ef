// The mark of a splitter's output pin that the medium plays without: where its stream
// can't be rendered, it stays unconnected and the open goes on.
#pragma once

#include "platform/win32/unknown.h"

struct IOptionalPin : IUnknown {
  static constexpr IID kIid = GUID::Parse("6F0B2D57-31C4-4E0A-B7D2-5C8E94A1F3B6");

 protected:
  ~IOptionalPin() = default;
};
