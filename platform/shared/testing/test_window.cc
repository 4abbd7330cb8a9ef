/*
 * Drives windows from a test and notes what happens to them. Messages arrive only while the test
 * serves its thread's queue, so a wait dispatches them until its condition holds. Procedure finds
 * its TestWindow through the window's user data, which the constructor sets before it shows the
 * window, and notes a message before the handler sees it.
 */
#include "platform/shared/testing/test_window.h"

#include <poll.h>

#include <algorithm>

namespace test {

Picture ReadPicture(HWND window) {
  Picture picture;
  const auto copy = [](const Surface& surface, void* picture) {
    *static_cast<Picture*>(picture) = {
        surface.width,
        surface.height,
        {surface.pixels, surface.pixels + surface.width * surface.height}};
  };
  ReadWindowPicture(window, copy, &picture);
  return picture;
}

bool FillWindow(HWND window, uint32_t colour) {
  return DrawOnWindow(window, [colour](const Surface& surface) {
    std::fill_n(surface.pixels, surface.width * surface.height, colour);
  });
}

void Click(HWND window, int x, int y) {
  UsePointer(window, x, y, TRUE);
  UsePointer(window, x, y, FALSE);
}

bool ServeMessagesUntil(const std::function<bool()>& done, base::TimeDelta limit) {
  const base::TimeTicks end = base::TimeTicks::Now() + limit;
  // Asked before the clock, so a condition that holds counts even when the time is over.
  while (!done()) {
    if (base::TimeTicks::Now() > end) return false;
    pollfd queue{GetQueueDescriptor(), POLLIN, 0};
    // The wait is short because `done` may come true without a message in this queue.
    if (poll(&queue, 1, 5) > 0) DispatchWaitingMessages();
  }
  return true;
}

TestWindow::TestWindow(int width, int height, HWND parent)
    : handle_(CreateWindowW(L"Test", parent, 0, 0, width, height, &Procedure)) {
  SetWindowUserData(handle_, this);
  ShowWindow(handle_, TRUE);
}

TestWindow::~TestWindow() {
  // DestroyWindow may still bring messages to Procedure, and the handler might use what the test
  // has already destroyed.
  handler_ = nullptr;
  DestroyWindow(handle_);
}

std::vector<MSG> TestWindow::Messages(UINT number) const {
  std::vector<MSG> found = messages_;
  if (number != 0) std::erase_if(found, [&](const MSG& m) { return m.message != number; });
  return found;
}

bool TestWindow::WaitFor(UINT number, WPARAM wparam) {
  return ServeMessagesUntil([&] {
    // waited_ also moves past messages that don't match. If A and B have come, a wait for B takes
    // it to 2, and a later wait for A needs a new A.
    while (waited_ < messages_.size()) {
      const MSG& message = messages_[waited_++];
      if (message.message == number && message.wParam == wparam) return true;
    }
    return false;
  });
}

void TestWindow::WatchPicture(std::function<void(const Picture&)> watcher) {
  // Taken off before watcher_ is replaced, since a change of the picture may call it on another
  // thread.
  WatchWindowPicture(handle_, nullptr, nullptr);
  watcher_ = std::move(watcher);
  const auto changed = [](void* context) {
    auto* self = static_cast<TestWindow*>(context);
    self->watcher_(ReadPicture(self->handle_));
  };
  if (watcher_) WatchWindowPicture(handle_, changed, this);
}

LRESULT TestWindow::Procedure(HWND window, UINT number, WPARAM wparam, LPARAM lparam) {
  auto* self = static_cast<TestWindow*>(GetWindowUserData(window));
  if (!self) return 0;  // another thread has just destroyed it
  const MSG message{window, number, wparam, lparam};
  self->messages_.push_back(message);
  // The noted message keeps only the pointer in lParam, so what it points to is copied here.
  if (number == WM_WINDOWPOSCHANGED) self->position_ = *reinterpret_cast<WINDOWPOS*>(lparam);
  const LRESULT answer = self->handler_ ? self->handler_(message) : 0;
  // Called for its effects, whatever the handler answered: it validates the window on WM_PAINT and
  // destroys it on WM_CLOSE.
  DefWindowProcW(window, number, wparam, lparam);
  return answer;
}

}  // namespace test
