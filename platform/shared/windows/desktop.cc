/*
 * Keeps the table of windows and a message queue for each thread that asks for one. Removal has
 * two halves: Unlist takes a window and its children out of the tree, their queues and the table,
 * and RemoveWindow then frees what they held, outside the callback that changed the table.
 * Watchers are told last, from a list gathered beforehand. When a thread ends, its windows go the
 * same way.
 */
#include "platform/shared/windows/desktop.h"

#include <pthread.h>

#include <algorithm>

namespace platform {
namespace {

using QueuePtr = std::shared_ptr<MessageQueue>;

void OnThreadEnd(void* value) {
  const std::unique_ptr<QueuePtr> queue(static_cast<QueuePtr*>(value));
  // Gathered first, because RemoveWindow changes the map that the loop walks. It takes children
  // along, so a later handle may already be dead, which does no harm.
  std::vector<HWND> own;
  {
    std::lock_guard hold(Desktop::Get().mutex);
    for (const auto& [handle, window] : Desktop::Get().windows) {
      if (window->queue == *queue) own.push_back(handle);
    }
  }
  for (HWND handle : own) RemoveWindow(handle);
}

// Not a thread_local: the main thread's would be destroyed before the host's static
// objects, which may still have windows.
pthread_key_t QueueKey() {
  static const pthread_key_t key = [] {
    pthread_key_t made;
    pthread_key_create(&made, &OnThreadEnd);
    return made;
  }();
  return key;
}

// Children come before their parent in `removed`.
void Unlist(Desktop& desktop, WindowPtr window, std::vector<WindowPtr>* removed) {
  while (!window->children.empty()) Unlist(desktop, window->children.back(), removed);
  // Leaving the parent's list is what ends the parent's loop above. `window` is a copy, so the
  // object outlives both erasures.
  if (window->parent) std::erase(std::exchange(window->parent, nullptr)->children, window);
  window->queue->Forget(window->handle);
  desktop.windows.erase(window->handle);
  removed->push_back(std::move(window));
}

}  // namespace

Desktop& Desktop::Get() {
  // Never destroyed, so that static objects can still remove their windows while the process ends.
  static Desktop* const desktop = new Desktop;
  return *desktop;
}

// Takes no lock and gives a bare pointer, so the caller must hold the mutex for as long as it uses
// the window.
Window* Desktop::Find(HWND handle) const {
  const auto found = windows.find(handle);
  return found == windows.end() ? nullptr : found->second.get();
}

bool Desktop::Post(PostedMessage posted) {
  Window* window = Find(posted.message.hwnd);
  if (!window || !window->queue->Post(std::move(posted))) return false;
  changed.notify_all();
  return true;
}

// Cuts the rectangle to the window, then grows the one invalid area to hold both. In a 100 x 100
// window, (0, 0, 10, 10) followed by (90, 90, 200, 200) gives (0, 0, 100, 100). If nothing is left
// after the cut, no paint is requested.
void Desktop::Invalidate(Window& window, const RECT& rect) {
  RECT area{std::max(rect.left, 0), std::max(rect.top, 0),
            std::min(rect.right, Width(window.place)), std::min(rect.bottom, Height(window.place))};
  if (area.right <= area.left || area.bottom <= area.top) return;
  if (const RECT& old = window.invalid; old != RECT{}) {
    area = {std::min(area.left, old.left), std::min(area.top, old.top),
            std::max(area.right, old.right), std::max(area.bottom, old.bottom)};
  }
  window.invalid = area;
  window.queue->RequestPaint(window.handle);
  changed.notify_all();
}

void Desktop::Validate(Window& window) {
  window.invalid = {};
  window.queue->CancelPaint(window.handle);
}

WindowPtr FindWindow(HWND handle) {
  WindowPtr found;
  WithWindow(handle, [&](Window& window) { found = window.shared_from_this(); });
  return found;
}

// Made at the first call. The thread's value is a shared_ptr on the heap, which OnThreadEnd
// deletes; windows hold copies, so the queue itself may live longer.
const QueuePtr& ThreadQueue() {
  auto* queue = static_cast<QueuePtr*>(pthread_getspecific(QueueKey()));
  if (!queue) {
    queue = new QueuePtr(std::make_shared<MessageQueue>());
    pthread_setspecific(QueueKey(), queue);
  }
  return *queue;
}

MessageQueue* ThreadQueueIfAny() {
  return pthread_getspecific(QueueKey()) ? ThreadQueue().get() : nullptr;
}

void RemoveWindow(HWND handle) {
  std::vector<WindowPtr> removed;
  // Only a shown child changes its parent's picture. The handle is kept because the parent is told
  // after the child has gone.
  HWND uncovered = nullptr;
  WithWindow(handle, [&](Window& window) {
    if (window.parent && window.shown) uncovered = window.parent->handle;
    Unlist(Desktop::Get(), window.shared_from_this(), &removed);
    Desktop::Get().changed.notify_all();
  });
  // Children come first, so their native windows go before their parent's. Taking watch_mutex
  // waits for a watcher's call on another thread, and after that no new one can start.
  for (const WindowPtr& window : removed) {
    std::lock_guard hold_watcher(window->watch_mutex);
    window->watcher = nullptr;
    std::lock_guard hold(window->surface_mutex);
    window->listener = nullptr;
    window->native = nullptr;
    window->pixels = nullptr;
  }
  TellWatchers(uncovered);
}

void TellWatchers(HWND handle) {
  std::vector<WindowPtr> showing;
  WithWindow(handle, [&](Window& changed) {
    // Goes up to the first hidden window, which is still told, but whose parents don't show the
    // change.
    for (Window* window = &changed; window; window = window->shown ? window->parent : nullptr) {
      showing.push_back(window->shared_from_this());
    }
  });
  // The list keeps these windows alive, but one may have been removed since, so its watcher is
  // checked again under the lock.
  for (const WindowPtr& window : showing) {
    std::lock_guard hold(window->watch_mutex);
    if (window->watcher) window->watcher(window->watcher_context);
  }
}

}  // namespace platform
