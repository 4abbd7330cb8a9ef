// The user's eyes and hand where there is no screen. Tests find them wrapped in
// platform/shared/testing/test_window.h.
#pragma once

#include "platform/shared/include/painting.h"

extern "C" {
// Calls `read` with a copy of the window's surface that has its visible children on
// top. The pixels' top bytes are 0.
BOOL ReadWindowPicture(HWND window, SurfaceCallback read, void* context);

// `changed` is called after each change of that picture, on the thread that made it
// and one call at a time; it may read the picture. A window has one watcher, null for
// none. When this or DestroyWindow returns, no other thread is in the one before.
BOOL WatchWindowPicture(HWND window, void (*changed)(void* context), void* context);

// Moves the pointer to a place of the window, then presses or releases its left
// button if that is a change. The visible child at that place gets the messages.
BOOL UsePointer(HWND window, int x, int y, BOOL pressed);
}
