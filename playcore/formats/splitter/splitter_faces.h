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

}  // namespace playcore
