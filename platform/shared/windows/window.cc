/*
 * Creates, places, nests and destroys windows, each with a surface and, on a server, a native end.
 * The tree and places change under the desktop's lock, pixels and native window under the
 * surface's, which is taken first; watchers are told after both are released. A window is fully
 * built before it enters the desktop, where other threads can find it. Moves asked for here and
 * moves reported by the server meet in Place.
 */
#include "platform/shared/include/window.h"

#include <algorithm>

#include "platform/base/encodings.h"
#include "platform/base/native_library.h"
#include "platform/shared/windows/desktop.h"
#include "platform/shared/windows/screen.h"

using namespace platform;

namespace {

// X11 has 16 bits for a coordinate. Nothing when a side is out of range.
std::optional<RECT> MakePlace(int x, int y, int width, int height) {
  if (std::min(width, height) < 0 || std::max(width, height) > kLargestWindowSide) return {};
  // Only the position is clamped: an x of 40000 becomes 32767, and the width is added after that.
  x = std::clamp(x, INT16_MIN, INT16_MAX);
  y = std::clamp(y, INT16_MIN, INT16_MAX);
  return RECT{x, y, x + width, y + height};
}

RECT ClientRect(const Window& window) { return {0, 0, Width(window.place), Height(window.place)}; }

// ---- Under the desktop's lock

// `parent` may be null.
void Attach(Window& window, Window* parent) {
  // Keeps the window alive while its old parent lets go of it.
  const WindowPtr self = window.shared_from_this();
  if (window.parent) std::erase(window.parent->children, self);
  window.parent = parent;
  // The end of the list is the top, so attaching again to the same parent raises the window.
  if (parent) parent->children.push_back(self);
}

// A window counts as within itself; null is within nothing.
bool IsWithin(const Window* window, const Window& ancestor) {
  while (window && window != &ancestor) window = window->parent;
  return window != nullptr;
}

// Children come before their parent. Those that another call destroys are left to it.
void MarkForDestruction(Window& window, std::vector<HWND>* own) {
  // Marks each window once, so a procedure that destroys a window again during its own destruction
  // doesn't bring a second WM_NCDESTROY.
  if (std::exchange(window.being_destroyed, true)) return;
  for (const WindowPtr& child : window.children) MarkForDestruction(*child, own);
  // Windows of other threads are marked too, but get no WM_NCDESTROY from this call.
  if (window.queue.get() == ThreadQueueIfAny()) own->push_back(window.handle);
}

void PostPlace(Window& window) {
  const RECT& place = window.place;
  const auto position = std::make_shared<WINDOWPOS>(window.handle, place.left, place.top,
                                                    Width(place), Height(place));
  // Only the newest place matters, so one that hasn't been read yet is dropped. The post keeps the
  // WINDOWPOS alive for its reader.
  window.queue->Discard({window.handle, WM_WINDOWPOSCHANGED, WM_WINDOWPOSCHANGED});
  Desktop::Get().Post(
      {{window.handle, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>(position.get())},
       position});
}

// ---- Under the lock of the window's surface

void UsePixels(Window& window, std::unique_ptr<PixelMemory> pixels) {
  base::ScopedFD file = pixels->TakeFile();
  // The native window gets the new memory before the assignment below unmaps the old.
  if (window.native) window.native->SetSurface(pixels->surface(), std::move(file));
  window.pixels = std::move(pixels);
}

bool Place(Window& window, const RECT& place) {
  if (!window.pixels) return false;
  const Surface& old = window.pixels->surface();
  const bool resized = old.width != Width(place) || old.height != Height(place);
  if (resized) {
    // Made before anything changes, so a failure leaves the window as it was.
    auto pixels = PixelMemory::Create(Width(place), Height(place));
    if (!pixels) return false;
    UsePixels(window, std::move(pixels));
  }
  return WithWindow(window.handle, [&](Window&) {
    // Compared first, so a server that repeats a known place causes no message.
    if (std::exchange(window.place, place) != place) PostPlace(window);
    if (!resized) return;
    // New pixels are black, so the old invalid area gives way to the whole window. A mere move
    // keeps its pixels and needs no painting.
    Desktop::Get().Validate(window);
    Desktop::Get().Invalidate(window, ClientRect(window));
  });
}

// ---- Without a lock

// Gives the window a handle and, unless it stays off screen, its end on the server.
bool Realize(Window& window, std::shared_ptr<X11Connection> server, HWND parent,
             const wchar_t* title) {
  if (server && IsX11Id(parent) && (window.handle = NewHandle(server.get()))) {
    window.native = X11Window::Create(server, ToX11Id(window.handle), ToX11Id(parent), window.place,
                                      base::WideToUTF8(title ? title : L""));
    if (window.native) return true;
    // A live server that refuses the window is a failure; one that died meanwhile leaves the
    // window off screen, with a new handle.
    if (server->IsAlive()) return false;
  }
  window.handle = NewHandle(nullptr);
  return true;
}

}  // namespace

void platform::AdoptServerPlace(HWND handle, const RECT& place, uint32_t sequence) {
  const WindowPtr window = FindWindow(handle);
  if (!window) return;
  {
    std::lock_guard hold(window->surface_mutex);
    // Refused when the report is not to be followed. The server isn't asked to move the window
    // here, as it already has.
    if (!window->native || !window->native->AdoptPlace(place, sequence)) return;
    Place(*window, place);
  }
  TellWatchers(handle);
}

ZENMO_EXPORT HWND CreateWindowW(const wchar_t* title, HWND parent, int x, int y, int width,
                                int height, WNDPROC procedure) {
  const std::optional<RECT> place = MakePlace(x, y, width, height);
  auto pixels = PixelMemory::Create(width, height);
  const auto server = ChooseScreen();
  if (!place || !pixels || !server) return nullptr;
  const bool in_own_window = IsWindow(parent);
  // A parent must be a window of this process or one that the server knows.
  if (parent && !in_own_window && !CanHoldNativeWindow(parent)) return nullptr;

  const auto window = std::make_shared<Window>();
  window->queue = ThreadQueue();
  window->place = *place;
  window->procedure = procedure ? procedure : &DefWindowProcW;
  if (!Realize(*window, *server, parent, title)) return nullptr;
  // No lock is needed, as no other thread can find the window yet.
  UsePixels(*window, std::move(pixels));

  Desktop& desktop = Desktop::Get();
  std::lock_guard hold(desktop.mutex);
  // The parent may have been destroyed since it was checked, and the window must not end up
  // without one.
  if (in_own_window && !desktop.Find(parent)) return nullptr;
  // A foreign parent isn't found here, so the window counts as having none in this process.
  Attach(*window, desktop.Find(parent));
  desktop.windows[window->handle] = window;
  return window->handle;
}

ZENMO_EXPORT BOOL DestroyWindow(HWND handle) {
  std::vector<HWND> own;
  if (!WithWindow(handle, [&](Window& window) { MarkForDestruction(window, &own); })) return FALSE;
  // Sent without a lock and while all the windows still exist, so a procedure can still use its
  // handle and user data. RemoveWindow takes them away afterwards.
  for (HWND window : own) SendMessageW(window, WM_NCDESTROY, 0, 0);
  RemoveWindow(handle);
  return TRUE;
}

ZENMO_EXPORT BOOL IsWindow(HWND handle) { return FindWindow(handle) != nullptr; }

ZENMO_EXPORT BOOL ShowWindow(HWND handle, BOOL visible) {
  const WindowPtr window = FindWindow(handle);
  if (!window) return FALSE;
  bool changed = false;
  HWND parent = nullptr;
  {
    std::lock_guard hold(window->surface_mutex);
    const bool alive = WithWindow(handle, [&](Window&) {
      // Showing a window twice changes nothing and causes no second painting.
      changed = std::exchange(window->shown, visible != FALSE) != (visible != FALSE);
      if (changed && visible) Desktop::Get().Invalidate(*window, ClientRect(*window));
      if (window->parent) parent = window->parent->handle;
    });
    if (!alive) return FALSE;
    if (changed && window->native) window->native->Show(visible);
  }
  // A window's own picture doesn't depend on `shown`, but its parent's does.
  if (changed) TellWatchers(parent);
  return TRUE;
}

ZENMO_EXPORT BOOL MoveWindow(HWND handle, int x, int y, int width, int height) {
  const WindowPtr window = FindWindow(handle);
  const std::optional<RECT> place = MakePlace(x, y, width, height);
  if (!window || !place) return FALSE;
  {
    std::lock_guard hold(window->surface_mutex);
    if (!Place(*window, *place)) return FALSE;
    // Follows the local change, so the server isn't asked for a size that has no pixels.
    if (window->native) window->native->Place(*place);
  }
  TellWatchers(handle);
  return TRUE;
}

ZENMO_EXPORT BOOL SetParent(HWND handle, HWND parent) {
  const WindowPtr window = FindWindow(handle);
  if (!window) return FALSE;
  const bool in_own_window = IsWindow(parent);
  if (parent && !in_own_window && !CanHoldNativeWindow(parent)) return FALSE;
  HWND old_parent = nullptr;
  {
    std::lock_guard hold(window->surface_mutex);
    bool attached = false;
    WithWindow(handle, [&](Window&) {
      Window* own_parent = Desktop::Get().Find(parent);
      // Refuses the window itself and its descendants as a parent; the tree would otherwise become
      // a ring, and walks up to the root would not end.
      if ((in_own_window && !own_parent) || IsWithin(own_parent, *window)) return;
      if (window->parent) old_parent = window->parent->handle;
      Attach(*window, own_parent);
      attached = true;
    });
    if (!attached) return FALSE;
    if (window->native && IsX11Id(parent)) window->native->SetParent(ToX11Id(parent));
  }
  // Both pictures change: the old parent loses the window and the new one gains it.
  TellWatchers(old_parent);
  TellWatchers(parent);
  return TRUE;
}

ZENMO_EXPORT BOOL GetWindowRect(HWND handle, RECT* rect) {
  return rect && WithWindow(handle, [&](const Window& window) {
           *rect = window.place;
           // Places are relative, so each parent's corner is added: {10, 10, 60, 40} in a parent
           // at (100, 50) gives {110, 60, 160, 90}. The walk ends at a foreign parent.
           for (const Window* parent = window.parent; parent; parent = parent->parent) {
             const auto [x, y] = std::pair(parent->place.left, parent->place.top);
             *rect = {rect->left + x, rect->top + y, rect->right + x, rect->bottom + y};
           }
         });
}

ZENMO_EXPORT BOOL GetClientRect(HWND handle, RECT* rect) {
  return rect && WithWindow(handle, [&](const Window& window) { *rect = ClientRect(window); });
}

ZENMO_EXPORT SIZE GetScreenSize() {
  const std::shared_ptr<X11Connection> server = ChooseScreen().value_or(nullptr);
  // Off screen there is nothing to ask, so a fixed size is given.
  return server ? server->screen_size() : SIZE{1920, 1080};
}

ZENMO_EXPORT BOOL CanHoldNativeWindow(HWND parent) {
  if (!IsX11Id(parent)) return FALSE;
  const std::shared_ptr<X11Connection> server = ChooseScreen().value_or(nullptr);
  // Null stands for the root window, the parent of top-level windows.
  return server && server->KnowsWindow(parent ? ToX11Id(parent) : server->root());
}
