// A real X11 server for one test: Xvfb, with ffmpeg for its eyes and xdotool for its hand.
#pragma once

#include <sys/types.h>

#include <string>

#include "platform/shared/testing/test_window.h"

namespace test {

// While it lives, DISPLAY and ZENMO_SCREEN lead to it, for programs that the test starts
// too. No window may exist when it is made. Its screen has 1920 x 1080 pixels, and no
// window manager.
class XServer {
 public:
  // Throws when Xvfb doesn't start.
  explicit XServer(const std::string& options = "");
  XServer(const XServer&) = delete;
  XServer& operator=(const XServer&) = delete;
  ~XServer();

  // Ends it without a warning to its clients.
  void Kill();

  // What the screen shows of a window that lies within it. Empty, or it throws, when
  // ffmpeg fails.
  Picture Screenshot(HWND window) const;
  // Runs xdotool; each "%w" of the command stands for the window.
  bool Do(std::string command, HWND window) const;

 private:
  pid_t process_ = -1;
};

}  // namespace test
