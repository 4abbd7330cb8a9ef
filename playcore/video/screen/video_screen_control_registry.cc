/*
 * Keeps a map from windows to their controls and puts VideoWindowProc in front of each such
 * window's own procedure. A message looks its control up, lets it paint or resize, and then goes
 * on to the procedure saved in the entry. Add and Remove change the map and the window's procedure
 * under one lock.
 */
#include "playcore/video/screen/video_screen_control_registry.h"

#include "platform/base/at_exit.h"

namespace playcore {

std::atomic<bool> g_forward_nc_destroy{true};

VideoScreenControlRegistry* VideoScreenControlRegistry::GetInstance() {
  return base::LazyInstance<VideoScreenControlRegistry>::Get();
}

void VideoScreenControlRegistry::Add(VideoScreenControl* control) {
  // Declared before the lock, so it is destroyed after the unlocking: after the swap it holds the
  // earlier control, whose last reference may go here.
  scoped_refptr<VideoScreenControl> replaced = control;
  std::lock_guard hold(mutex_);
  Entry& entry = entries_[control->window()];
  std::swap(entry.control, replaced);
  // With an earlier control, our procedure is in place already. Saving it again would make
  // VideoWindowProc its own successor and lose the host's.
  if (!replaced) entry.previous_window_proc = SetWindowProc(control->window(), &VideoWindowProc);
}

bool VideoScreenControlRegistry::Remove(VideoScreenControl* control) {
  // Outlives the lock, as in Add, and takes the map's reference with it.
  Entry removed;
  std::lock_guard hold(mutex_);
  const auto found = entries_.find(control->window());
  if (found == entries_.end() || found->second.control != control) return false;
  removed = std::move(found->second);
  entries_.erase(found);
  SetWindowProc(control->window(), removed.previous_window_proc);
  return true;
}

VideoScreenControlRegistry::Entry VideoScreenControlRegistry::Find(HWND window) {
  std::lock_guard hold(mutex_);
  const auto found = entries_.find(window);
  // The control may have gone while a message was on its way to us.
  Entry entry = found != entries_.end() ? found->second : Entry{nullptr, GetWindowProc(window)};
  // A host that saved our procedure has put it back.
  if (entry.previous_window_proc == &VideoWindowProc) entry.previous_window_proc = nullptr;
  return entry;
}

LRESULT VideoScreenControlRegistry::VideoWindowProc(HWND window, UINT message, WPARAM wparam,
                                                    LPARAM lparam) {
  // The entry is a copy with its own reference, so the control lives through OnPaint or OnSize
  // even if another thread removes it meanwhile.
  auto [control, previous] = GetInstance()->Find(window);
  if (control && message == WM_NCDESTROY && !g_forward_nc_destroy) return 0;
  // The control paints first and thereby validates the window, before the host sees the same
  // message.
  if (control && message == WM_PAINT) control->OnPaint();
  if (control && message == WM_WINDOWPOSCHANGED && lparam) {
    const auto* position = reinterpret_cast<const WINDOWPOS*>(lparam);
    control->OnSize(position->cx, position->cy);
  }
  control = nullptr;  // the host may release its player in there
  return CallWindowProcW(previous, window, message, wparam, lparam);
}

}  // namespace playcore
