// Drawing. A window has a surface that keeps what was drawn, also while the window is
// hidden or covered. Any thread may draw at any time.
#pragma once

#include "platform/shared/include/window.h"

// Rows from top to bottom, without gaps. A pixel is 0x00RRGGBB; its top byte is ignored.
struct Surface {
  uint32_t* pixels;
  int width;
  int height;
};

using SurfaceCallback = void (*)(const Surface& surface, void* context);

struct PAINTSTRUCT {
  RECT rcPaint;  // what was invalid
};

extern "C" {
// Calls `draw`, then shows the result. Meanwhile others that draw on this window or
// change it wait: `draw` does neither, and takes no lock that they may hold. A window
// without area has nothing to draw on, and succeeds without the call.
BOOL DrawOnSurface(HWND window, SurfaceCallback draw, void* context);

// Asks for WM_PAINT; null is the whole window.
BOOL InvalidateRect(HWND window, const RECT* rect);
// Whether anything is invalid. `rect`, which may be null, gets the bounds of it.
BOOL GetUpdateRect(HWND window, RECT* rect);
// Validates the window. What the calling thread draws until EndPaint is shown then, as
// one change. No lock is held in between.
BOOL BeginPaint(HWND window, PAINTSTRUCT* paint);
BOOL EndPaint(HWND window);
}

//   DrawOnWindow(window, [&](const Surface& surface) { ... });
template <class Draw>
bool DrawOnWindow(HWND window, Draw draw) {
  return DrawOnSurface(
      window, [](const Surface& surface, void* draw) { (*static_cast<Draw*>(draw))(surface); },
      &draw);
}
