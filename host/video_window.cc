#include "video_window.h"

#include "playcore/include/older_player.h"

namespace {

constexpr UINT kWakeUp = 0x0400;

}  // namespace

VideoWindow::VideoWindow() : handle_(CreateWindowW(L"play", nullptr, 0, 0, 960, 540, &Procedure)) {
  SetWindowUserData(handle_, this);
}

VideoWindow::~VideoWindow() { DestroyWindow(handle_); }

bool VideoWindow::Serve() {
  MSG message;
  while (handle_ && !finished_ && !closed_) {
    // Somebody else may destroy it.
    closed_ = !GetMessageW(&message, handle_, 0, 0);
    if (!closed_) DispatchMessageW(&message);
  }
  return !closed_;
}

void VideoWindow::Finish() {
  finished_ = true;
  PostMessageW(handle_, kWakeUp, 0, 0);
}

HWND VideoWindow::GetVideoWindow() {
  ShowWindow(handle_, TRUE);
  return handle_;
}

LRESULT VideoWindow::Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  auto* self = static_cast<VideoWindow*>(GetWindowUserData(window));
  if (self && message == WM_CLOSE) {
    self->closed_ = true;
    return 0;
  }
  if (self && message == kPlayerAskVideoWindow) {
    *reinterpret_cast<HWND*>(wparam) = self->GetVideoWindow();
    return 0;
  }
  return DefWindowProcW(window, message, wparam, lparam);
}
