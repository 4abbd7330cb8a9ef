// Windows: real ones on an X11 server, or else off screen, where they work the same.
//
// The setting SCREEN chooses, "x11" or "null"; by default X11 when the display opens.
// When the server goes away its windows live on off screen; once the last has been
// destroyed, the next one chooses anew.
//
// A handle is a number that is never used twice, on X11 the window's own id. Every
// call with a dead one fails. A parent that isn't one of these windows is taken for
// the X11 id of somebody else's. Windows have no frame.
//
// Any thread may make any call. A window belongs to the thread that made it, gets its
// messages there, and ends with it.
#pragma once

#include "platform/shared/include/messages.h"
#include "platform/win32/rect.h"

inline constexpr int kLargestWindowSide = 16384;

extern "C" {
// A hidden, black window, which the server knows when the call returns. `title`,
// `parent` and `procedure` may be null. Null when the parent doesn't exist, a side is
// negative or too large, or SCREEN is "x11" and no display opens.
HWND CreateWindowW(const wchar_t* title, HWND parent, int x, int y, int width, int height,
                   WNDPROC procedure);
// It is gone at once, with its children and all their waiting messages.
BOOL DestroyWindow(HWND window);
BOOL IsWindow(HWND window);

// A window that appears is invalidated.
BOOL ShowWindow(HWND window, BOOL visible);
// Places it within its parent, and posts WM_WINDOWPOSCHANGED if that is a change. At a
// new size it is black and invalidated.
BOOL MoveWindow(HWND window, int x, int y, int width, int height);
// Puts it on top of the children of another parent, or of none, at the same x and y.
BOOL SetParent(HWND window, HWND parent);
// With the places of its parents added.
BOOL GetWindowRect(HWND window, RECT* rect);
// The same size, at (0, 0).
BOOL GetClientRect(HWND window, RECT* rect);

// Of the screen that new windows go to; 1920 x 1080 off screen.
SIZE GetScreenSize();

// A value of the owner's, null at first; it can still be read in WM_NCDESTROY.
BOOL SetWindowUserData(HWND window, void* data);
void* GetWindowUserData(HWND window);

// Both give the procedure that the window had until now, null only for a dead one. A
// call that is under way on the window's thread isn't waited for.
WNDPROC GetWindowProc(HWND window);
WNDPROC SetWindowProc(HWND window, WNDPROC procedure);
// Null stands for DefWindowProcW.
LRESULT CallWindowProcW(WNDPROC procedure, HWND window, UINT message, WPARAM wparam, LPARAM lparam);
// Validates the window on WM_PAINT, and destroys it on WM_CLOSE.
LRESULT DefWindowProcW(HWND window, UINT message, WPARAM wparam, LPARAM lparam);

// Whether code with an X11 connection of its own, as a plug-in's editor, can make a
// window in `parent`, or without one for null: windows are on a server, which answers
// and knows that parent.
BOOL CanHoldNativeWindow(HWND parent);
// Call it before such code runs. Where nobody else handles Xlib's errors, Xlib ends the
// process, as for a window that has gone with its parent: from then on it doesn't.
void SurviveXlibErrors();
}
