// Which control a host's window belongs to. While it has one, the window's messages pass
// through a procedure of ours on their way to the host's.
#pragma once

#include <atomic>
#include <map>
#include <mutex>

#include "playcore/video/screen/video_screen_control.h"

namespace playcore {

// Whether WM_NCDESTROY is passed on, too. True until the first CreatePlayer2.
extern std::atomic<bool> g_forward_nc_destroy;

// One for the process; any thread may call it. No control is called or destroyed under
// its lock.
class VideoScreenControlRegistry {
 public:
  static VideoScreenControlRegistry* GetInstance();

  // In place of the control that the window has.
  void Add(VideoScreenControl* control);
  // False, and nothing changes, unless it is its window's control.
  bool Remove(VideoScreenControl* control);
  // Null for a window without one.
  scoped_refptr<VideoScreenControl> Lookup(HWND window) { return Find(window).control; }

 private:
  struct Entry {
    scoped_refptr<VideoScreenControl> control;
    WNDPROC previous_window_proc = nullptr;
  };

  static LRESULT VideoWindowProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
  // For a window without a control: its own procedure.
  Entry Find(HWND window);

  std::mutex mutex_;
  std::map<HWND, Entry> entries_;
};

}  // namespace playcore
