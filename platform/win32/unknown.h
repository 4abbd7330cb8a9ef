// The interface that every reference-counted object shows to other libraries.
#pragma once

#include "platform/win32/guid.h"
#include "platform/win32/types.h"

// Each interface derives from it, adds its operations behind these three, has
// no virtual destructor, and names its id: static constexpr IID kIid.
struct IUnknown {
  static constexpr IID kIid = GUID::Parse("00000000-0000-0000-C000-000000000046");

  virtual HRESULT QueryInterface(REFIID iid, void** out) = 0;
  virtual ULONG AddRef() = 0;
  virtual ULONG Release() = 0;

 protected:
  ~IUnknown() = default;
};

inline constexpr IID IID_IUnknown = IUnknown::kIid;
