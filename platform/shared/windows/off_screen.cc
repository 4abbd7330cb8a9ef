/*
 * Puts together the picture of a window and its descendants from their own surfaces, and lets a
 * caller watch it and use a pointer on it, with or without a server. LayersOf lists the visible
 * windows from bottom to top under the desktop's lock; the list keeps them alive after the lock is
 * released. Reading copies the layers in that order, so that upper ones cover lower ones, and the
 * pointer goes to the last layer that contains it.
 */
#include "platform/shared/include/off_screen.h"

#include <algorithm>

#include "platform/base/native_library.h"
#include "platform/shared/windows/desktop.h"
#include "platform/shared/windows/pointer_message.h"

using namespace platform;

namespace {

// A window as it lies in the picture of one of its ancestors.
struct Layer {
  WindowPtr window;
  int x;
  int y;
  RECT visible;  // what its parents leave of it
};

void AddLayers(Window& window, int x, int y, const RECT& clip, std::vector<Layer>* layers) {
  // Cut by the parent's visible part: a child at 80 with a width of 50, in a parent 100 wide,
  // keeps 80 to 100. One that lies outside gets a right edge at or before its left, which the copy
  // skips.
  const RECT visible{std::max(clip.left, x), std::max(clip.top, y),
                     std::min(clip.right, x + Width(window.place)),
                     std::min(clip.bottom, y + Height(window.place))};
  layers->push_back({window.shared_from_this(), x, y, visible});
  for (const WindowPtr& child : window.children) {
    if (!child->shown) continue;
    AddLayers(*child, x + child->place.left, y + child->place.top, visible, layers);
  }
}

// The window and its visible descendants, from bottom to top; none for a dead handle.
std::vector<Layer> LayersOf(HWND handle) {
  std::vector<Layer> layers;
  WithWindow(handle, [&](Window& window) {
    AddLayers(window, 0, 0, {0, 0, kLargestWindowSide, kLargestWindowSide}, &layers);
  });
  return layers;
}

void CopyLayer(const Layer& layer, const Surface& picture) {
  std::lock_guard hold(layer.window->surface_mutex);
  if (!layer.window->pixels) return;
  // It may have been resized meanwhile.
  const Surface& surface = layer.window->pixels->surface();
  // The layer was measured under another lock, so the surface may now be smaller than `visible`
  // says, and reading up to the old edge would leave its memory.
  const int right = std::min(layer.visible.right, layer.x + surface.width);
  const int bottom = std::min(layer.visible.bottom, layer.y + surface.height);
  const int left = layer.visible.left;
  for (int y = layer.visible.top; y < bottom && left < right; ++y) {
    // Where a layer starts at -5 and is visible from 0, the row is read from its column 5.
    const uint32_t* row = surface.pixels + (y - layer.y) * surface.width + (left - layer.x);
    std::transform(row, row + (right - left), picture.pixels + y * picture.width + left,
                   [](uint32_t pixel) { return pixel & 0xFFFFFF; });
  }
}

}  // namespace

ZENMO_EXPORT BOOL ReadWindowPicture(HWND handle, SurfaceCallback read, void* context) {
  const std::vector<Layer> layers = LayersOf(handle);
  if (layers.empty() || !read) return FALSE;
  const RECT& bounds = layers[0].visible;
  std::vector<uint32_t> pixels(Width(bounds) * Height(bounds));
  const Surface picture{pixels.data(), Width(bounds), Height(bounds)};
  for (const Layer& layer : layers) CopyLayer(layer, picture);
  // No lock is held here, so the callback may call window functions. The pixels last only until it
  // returns.
  read(picture, context);
  return TRUE;
}

ZENMO_EXPORT BOOL WatchWindowPicture(HWND handle, void (*changed)(void*), void* context) {
  const WindowPtr window = FindWindow(handle);
  if (!window) return FALSE;
  std::lock_guard hold(window->watch_mutex);
  window->watcher = changed;
  window->watcher_context = context;
  return TRUE;
}

// The window in which the button went down gets all further events until it goes up, even when the
// pointer has left it.
ZENMO_EXPORT BOOL UsePointer(HWND handle, int x, int y, BOOL pressed) {
  static std::mutex mutex;
  static HWND pressed_in = nullptr;  // null while the button is up
  std::lock_guard hold(mutex);

  const std::vector<Layer> layers = LayersOf(handle);
  if (layers.empty()) return FALSE;
  const Layer* target = &layers[0];
  bool was_pressed = false;
  for (const Layer& layer : layers) {
    // Stays false when the pressed window is no longer among the layers; the pointer then counts
    // as up.
    was_pressed = layer.window->handle == pressed_in;
    if (was_pressed || Contains(layer.visible, x, y)) target = &layer;
    if (was_pressed) break;
  }
  const HWND window = target->window->handle;
  // The move comes first, so a click finds the pointer in place. With a child at (30, 20), the
  // point (50, 25) becomes (20, 5).
  PostPointerMessage(window, WM_MOUSEMOVE, x - target->x, y - target->y, was_pressed);
  if (was_pressed != (pressed != FALSE)) {
    PostPointerMessage(window, pressed ? WM_LBUTTONDOWN : WM_LBUTTONUP, x - target->x,
                       y - target->y, pressed);
  }
  pressed_in = pressed ? window : nullptr;
  return TRUE;
}
