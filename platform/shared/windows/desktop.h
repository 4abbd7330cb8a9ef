// All windows of the process, and the threads' queues.
//
// Three kinds of lock, in the order in which they are taken: a window's `watch_mutex`,
// a window's `surface_mutex`, and the desktop's. The last is never held while a
// procedure runs or the server is spoken to, so a post waits for neither.
#pragma once

#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "platform/shared/remote/window_listener.h"
#include "platform/shared/windows/message_queue.h"
#include "platform/shared/windows/pixel_memory.h"
#include "platform/shared/x11/x11_window.h"

namespace platform {

struct Window;
using WindowPtr = std::shared_ptr<Window>;

struct Window : std::enable_shared_from_this<Window> {
  // Fixed before it enters the desktop.
  HWND handle = nullptr;
  std::shared_ptr<MessageQueue> queue;
  bool message_only = false;

  // Under the desktop's lock.
  Window* parent = nullptr;         // null also in a foreign one
  std::vector<WindowPtr> children;  // the last is on top
  RECT place{};                     // within the parent
  RECT invalid{};
  bool shown = false;
  bool being_destroyed = false;
  WNDPROC procedure = nullptr;
  void* user_data = nullptr;

  std::mutex surface_mutex;
  std::unique_ptr<PixelMemory> pixels;  // null once it is destroyed, or message-only
  std::unique_ptr<X11Window> native;    // null off screen
  std::thread::id painter;              // between BeginPaint and EndPaint
  bool painted = false;                 // and not shown yet
  // Null unless other processes can find it.
  std::unique_ptr<WindowListener> listener;

  std::recursive_mutex watch_mutex;
  void (*watcher)(void*) = nullptr;
  void* watcher_context = nullptr;
};

struct Desktop {
  // Never destroyed: threads use it while the process ends.
  static Desktop& Get();

  // The rest is used under this lock.
  std::mutex mutex;
  // A queue has grown, a send is done or cancelled, or a window has gone.
  std::condition_variable changed;
  std::map<HWND, WindowPtr> windows;

  // Null for a dead handle.
  Window* Find(HWND handle) const;
  bool Post(PostedMessage posted);
  void Invalidate(Window& window, const RECT& rect);
  void Validate(Window& window);
};

// Null for a dead handle. Takes the desktop's lock.
WindowPtr FindWindow(HWND handle);

// Calls `use` with the window under the desktop's lock; false for a dead handle.
template <class Use>
bool WithWindow(HWND handle, Use use) {
  Desktop& desktop = Desktop::Get();
  std::lock_guard hold(desktop.mutex);
  Window* window = desktop.Find(handle);
  if (window) use(*window);
  return window != nullptr;
}

// The queue of the calling thread. The first makes it; when the thread ends, its
// windows are destroyed.
const std::shared_ptr<MessageQueue>& ThreadQueue();
MessageQueue* ThreadQueueIfAny();

// The three below are called without a lock.

// Takes a window and its children away without calling a procedure.
void RemoveWindow(HWND handle);
// Tells the watchers of a window, and of those that show it, that it has changed.
void TellWatchers(HWND handle);
// Follows the server, which has moved or resized a window by its request `sequence`.
void AdoptServerPlace(HWND handle, const RECT& place, uint32_t sequence);

}  // namespace platform
