// The window in which the example player shows video.
#pragma once

#include <atomic>

#include "common/unknown.h"
#include "platform/shared/include/window.h"
#include "playcore/include/core_player.h"

// It stays hidden until a player asks for it, as its provider or with the older player's
// message. Without a display it is off screen. The main thread makes and serves it.
class VideoWindow : public zenmo::Implements<IVideoWindowProvider> {
 public:
  VideoWindow();
  ~VideoWindow() override;

  // Serves messages until Finish. False when the user has closed the window before.
  bool Serve();
  // Any thread.
  void Finish();

  // Any thread. Null when no window could be made.
  HWND GetVideoWindow() override;
  // For the older player to report to.
  HWND handle() const { return handle_; }

 private:
  static LRESULT Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam);

  const HWND handle_;
  std::atomic<bool> finished_{false};
  bool closed_ = false;
};
