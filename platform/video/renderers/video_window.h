// What a renderer with a window of its own offers. Any thread may call.
#pragma once

#include "platform/win32/unknown.h"

inline constexpr LONG OAFALSE = 0;
inline constexpr LONG OATRUE = -1;

inline constexpr LONG WS_CHILD = 0x40000000;
inline constexpr LONG WS_CLIPSIBLINGS = 0x04000000;
inline constexpr LONG SW_SHOWNORMAL = 1;

// The picture fills the window, which shows only within an owner.
struct IVideoWindow : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A868B4-0AD4-11CE-B03A-0020AF0BA770");

  virtual HRESULT put_Owner(HWND owner) = 0;
  // Who gets the pointer's messages.
  virtual HRESULT put_MessageDrain(HWND drain) = 0;
  // A window that hides leaves its picture behind, and the owner is asked to paint.
  virtual HRESULT put_Visible(LONG visible) = 0;
  virtual HRESULT get_Visible(LONG* out) = 0;
  virtual HRESULT SetWindowPosition(LONG left, LONG top, LONG width, LONG height) = 0;

  // Windows have no frame here, and never show by themselves: these change nothing.
  virtual HRESULT put_WindowStyle(LONG style) { return S_OK; }
  virtual HRESULT put_WindowStyleEx(LONG style) { return S_OK; }
  virtual HRESULT put_WindowState(LONG state) { return S_OK; }
  virtual HRESULT put_AutoShow(LONG show) { return S_OK; }

 protected:
  ~IVideoWindow() = default;
};

struct IBasicVideo : IUnknown {
  static constexpr IID kIid = GUID::Parse("56A868B5-0AD4-11CE-B03A-0020AF0BA770");

  // A packed bitmap; without a buffer only its size. At the start and after a flush it
  // waits up to 200 ms for a picture, and fails without one.
  virtual HRESULT GetCurrentImage(LONG* size, LONG* buffer) = 0;

 protected:
  ~IBasicVideo() = default;
};

struct IBasicVideo2 : IBasicVideo {
  static constexpr IID kIid = GUID::Parse("329BB360-F6EA-11D1-9038-00A0C9697298");

  virtual HRESULT GetPreferredAspectRatio(LONG* x, LONG* y) = 0;

 protected:
  ~IBasicVideo2() = default;
};
