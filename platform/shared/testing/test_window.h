// A host's window for tests: it notes its messages, and shows what was drawn in it.
#pragma once

#include <functional>
#include <vector>

#include "platform/base/time.h"
#include "platform/shared/include/off_screen.h"

namespace test {

struct Picture {
  int width = 0;
  int height = 0;
  std::vector<uint32_t> pixels;  // 0xRRGGBB

  uint32_t At(int x, int y) const { return pixels.at(y * width + x); }
  bool operator==(const Picture&) const = default;
};

// With its visible children; empty for a dead window.
Picture ReadPicture(HWND window);
bool FillWindow(HWND window, uint32_t colour);
void Click(HWND window, int x, int y);

// Serves the calling thread's messages until `done`, which is also asked every few
// milliseconds. False when the time has run out.
bool ServeMessagesUntil(const std::function<bool()>& done,
                        base::TimeDelta limit = base::TimeDelta::FromSeconds(30));

// Shown from the start. Made, asked and destroyed on one thread.
class TestWindow {
 public:
  explicit TestWindow(int width = 100, int height = 100, HWND parent = nullptr);
  TestWindow(const TestWindow&) = delete;
  TestWindow& operator=(const TestWindow&) = delete;
  ~TestWindow();

  HWND handle() const { return handle_; }

  // Those of one number that its procedure has got, or all for 0.
  std::vector<MSG> Messages(UINT number = 0) const;
  // Serves messages until one with this number and wParam comes. Each message serves
  // one wait.
  bool WaitFor(UINT number, WPARAM wparam = 0);
  // What the last WM_WINDOWPOSCHANGED said.
  const WINDOWPOS& position() const { return position_; }

  // Gives the procedure's answers; DefWindowProcW follows it.
  void set_handler(std::function<LRESULT(const MSG&)> handler) { handler_ = std::move(handler); }
  // Hears each change of the picture on the thread that makes it; null for nobody.
  void WatchPicture(std::function<void(const Picture&)> watcher);

 private:
  static LRESULT Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam);

  const HWND handle_;
  std::vector<MSG> messages_;
  size_t waited_ = 0;
  WINDOWPOS position_{};
  std::function<LRESULT(const MSG&)> handler_;
  std::function<void(const Picture&)> watcher_;
};

}  // namespace test
