// A window's procedure, and the value that its owner keeps with it.
#include "platform/base/native_library.h"
#include "platform/shared/include/window.h"
#include "platform/shared/windows/desktop.h"

using namespace platform;

// The pointer is only stored; whoever sets it keeps it valid and frees it.
ZENMO_EXPORT BOOL SetWindowUserData(HWND handle, void* data) {
  return WithWindow(handle, [&](Window& window) { window.user_data = data; });
}

// Null means either a dead handle or that nothing was set.
ZENMO_EXPORT void* GetWindowUserData(HWND handle) {
  void* data = nullptr;
  WithWindow(handle, [&](const Window& window) { data = window.user_data; });
  return data;
}

ZENMO_EXPORT WNDPROC GetWindowProc(HWND handle) {
  WNDPROC procedure = nullptr;
  WithWindow(handle, [&](const Window& window) { procedure = window.procedure; });
  return procedure;
}

ZENMO_EXPORT WNDPROC SetWindowProc(HWND handle, WNDPROC procedure) {
  WNDPROC previous = nullptr;
  WithWindow(handle, [&](Window& window) {
    // Null brings the default back, so a live window keeps a procedure that can be called.
    previous = std::exchange(window.procedure, procedure ? procedure : &DefWindowProcW);
  });
  return previous;
}

// Calls directly in the calling thread, without looking up the window. That suits a replaced
// procedure passing messages on to the previous one.
ZENMO_EXPORT LRESULT CallWindowProcW(WNDPROC procedure, HWND window, UINT message, WPARAM wparam,
                                     LPARAM lparam) {
  return (procedure ? procedure : &DefWindowProcW)(window, message, wparam, lparam);
}

ZENMO_EXPORT LRESULT DefWindowProcW(HWND handle, UINT message, WPARAM, LPARAM) {
  if (message == WM_CLOSE) DestroyWindow(handle);
  if (message == WM_PAINT) {
    // What was invalidated since this message was taken belongs to the next one.
    WithWindow(handle, [](Window& window) {
      // Taking a WM_PAINT has cancelled its request, so one found here is newer and its area must
      // stay invalid.
      if (!window.queue->IsPaintRequested(window.handle)) Desktop::Get().Validate(window);
    });
  }
  return 0;
}
