// The owner's end of a named window.
#pragma once

#include <memory>
#include <string>
#include <thread>

#include "platform/base/files.h"
#include "platform/shared/include/messages.h"

namespace platform {

// A thread of its own passes the requests of other processes on to the window's queue.
class WindowListener {
 public:
  // Null when the system gives no socket or thread.
  static std::unique_ptr<WindowListener> Start(HWND window, const std::wstring& socket_prefix);

  // Not under the desktop's lock, which the thread takes.
  ~WindowListener();

 private:
  explicit WindowListener(HWND window) : window_(window) {}

  bool Listen(const std::wstring& socket_prefix);
  void Run();
  // Takes what has come. False at the connection's end.
  bool Serve(const std::shared_ptr<base::ScopedFD>& client);

  const HWND window_;
  base::FilePath path_;
  base::ScopedFD socket_;
  base::ScopedFD stop_;
  std::thread thread_;
};

}  // namespace platform
