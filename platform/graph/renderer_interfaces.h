// What renderers and stream switches offer besides being filters.
#pragma once

#include "platform/graph/interfaces.h"

// Volume in hundredths of a decibel, from -10000 (silent) to 0 (full); balance
// from -10000 (left only) to 10000 (right only).
struct IBasicAudio : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A868B3-0AD4-11CE-B03A-0020AF0BA770");

  virtual HRESULT put_Volume(LONG volume) = 0;
  virtual HRESULT get_Volume(LONG* out) = 0;
  virtual HRESULT put_Balance(LONG balance) = 0;
  virtual HRESULT get_Balance(LONG* out) = 0;

 protected:
  ~IBasicAudio() = default;
};

// The mark of the system's DirectSound renderer.
struct IAMDirectSound : IUnknown {
  static constexpr IID kIid = GUID::Parse("546F4260-D53E-11CF-B3F0-00AA003761C5");

  virtual HRESULT GetFocusWindow(HWND* window, BOOL* mixes_when_unfocused) = 0;

 protected:
  ~IAMDirectSound() = default;
};

struct IAMStreamSelect : IUnknown {
  static constexpr IID kIid = GUID::Parse("C1960960-17F5-11D1-ABE1-00A0C905F375");

  virtual HRESULT Count(DWORD* out) = 0;
  virtual HRESULT Info(LONG index, MediaType* type, DWORD* flags) = 0;
  virtual HRESULT Enable(LONG index, DWORD flags) = 0;

 protected:
  ~IAMStreamSelect() = default;
};
