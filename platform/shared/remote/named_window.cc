/*
 * Makes windows that other processes can find by kind, class and title. A window is first entered
 * on the desktop and then given a listener, whose socket name comes from those three. Publish
 * joins both steps, so that a caller gets either a window that can be reached or null, and no
 * window is left behind without its listener.
 */
#include "platform/shared/include/named_window.h"

#include "platform/base/native_library.h"
#include "platform/shared/remote/window_protocol.h"
#include "platform/shared/windows/desktop.h"
#include "platform/shared/windows/screen.h"

using namespace platform;

namespace {

// Gives the handle back, or removes the window and gives null.
HWND Publish(HWND handle, const std::wstring& socket_prefix) {
  const WindowPtr window = FindWindow(handle);
  // A failed CreateWindowW ends here too, as its null handle finds no window.
  if (!window) return nullptr;
  if (auto listener = WindowListener::Start(handle, socket_prefix)) {
    // RemoveWindow clears the listener under this same lock.
    std::lock_guard hold(window->surface_mutex);
    window->listener = std::move(listener);
    return handle;
  }
  RemoveWindow(handle);
  return nullptr;
}

}  // namespace

ZENMO_EXPORT HWND CreateNamedWindow(const wchar_t* class_name, const wchar_t* title, int x, int y,
                                    int width, int height, WNDPROC procedure) {
  return Publish(CreateWindowW(title, nullptr, x, y, width, height, procedure),
                 WindowSocketPrefix(WindowKind::kTopLevel, class_name, title));
}

ZENMO_EXPORT HWND CreateMessageOnlyWindow(const wchar_t* class_name, const wchar_t* title,
                                          WNDPROC procedure) {
  const auto window = std::make_shared<Window>();
  window->handle = NewHandle(nullptr);
  window->queue = ThreadQueue();
  window->message_only = true;
  window->procedure = procedure ? procedure : &DefWindowProcW;
  {
    std::lock_guard hold(Desktop::Get().mutex);
    Desktop::Get().windows[window->handle] = window;
  }
  return Publish(window->handle, WindowSocketPrefix(WindowKind::kMessageOnly, class_name, title));
}
