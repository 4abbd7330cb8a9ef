/*
 * Draws on a window's surface and keeps track of the area that still has to be painted. A draw
 * outside painting is shown at once; between BeginPaint and EndPaint the painting thread's draws
 * are gathered and shown together. Pixels and painter are under the surface's lock, the invalid
 * area under the desktop's, which is taken second.
 */
#include "platform/shared/include/painting.h"

#include "platform/base/native_library.h"
#include "platform/shared/windows/desktop.h"

using namespace platform;

namespace {

// Shows what was drawn, and gives up the surface's lock.
void Present(Window& window, std::unique_lock<std::mutex> hold) {
  if (window.native) window.native->PresentRows(0, window.pixels->surface().height);
  // Released first, because watchers come before surfaces in the order of locks.
  hold.unlock();
  TellWatchers(window.handle);
}

}  // namespace

ZENMO_EXPORT BOOL DrawOnSurface(HWND handle, SurfaceCallback draw, void* context) {
  const WindowPtr window = FindWindow(handle);
  if (!window || !draw) return FALSE;
  std::unique_lock hold(window->surface_mutex);
  if (!window->pixels) return FALSE;
  // A window without area has nothing to draw on, which counts as success.
  if (!window->pixels->surface().pixels) return TRUE;
  // Runs under the surface's lock, so the callback must not draw on, move or show the same window.
  draw(window->pixels->surface(), context);
  if (window->painter == std::this_thread::get_id()) {
    window->painted = true;
  } else {
    Present(*window, std::move(hold));
  }
  return TRUE;
}

ZENMO_EXPORT BOOL InvalidateRect(HWND handle, const RECT* rect) {
  const RECT area = rect ? *rect : RECT{0, 0, kLargestWindowSide, kLargestWindowSide};
  return WithWindow(handle, [&](Window& window) { Desktop::Get().Invalidate(window, area); });
}

ZENMO_EXPORT BOOL GetUpdateRect(HWND handle, RECT* rect) {
  RECT invalid{};
  WithWindow(handle, [&](const Window& window) { invalid = window.invalid; });
  if (rect) *rect = invalid;
  return invalid != RECT{};
}

ZENMO_EXPORT BOOL BeginPaint(HWND handle, PAINTSTRUCT* paint) {
  const WindowPtr window = FindWindow(handle);
  if (!window) return FALSE;
  std::lock_guard hold(window->surface_mutex);
  window->painter = std::this_thread::get_id();
  return WithWindow(handle, [&](Window&) {
    // Read before Validate, which would leave nothing to report.
    if (paint) paint->rcPaint = window->invalid;
    Desktop::Get().Validate(*window);
  });
}

ZENMO_EXPORT BOOL EndPaint(HWND handle) {
  const WindowPtr window = FindWindow(handle);
  if (!window) return FALSE;
  std::unique_lock hold(window->surface_mutex);
  window->painter = {};
  if (std::exchange(window->painted, false)) Present(*window, std::move(hold));
  return TRUE;
}
