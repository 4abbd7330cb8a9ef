/*
 * Turns the messages of a window into choices of a parameter and positions of the slider.
 * Procedure finds the object through the window's user data; Handle, under the lock it was created
 * with, brings gesture_ up to date and asks for a repaint, and Paint draws that together with
 * panel_. The listener hears only of finished actions: a row clicked or the thumb let go.
 */
#include "dsp/plugins/panel/panel_window.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "dsp/plugins/panel/panel_painter.h"

namespace dsp {
namespace {

using namespace panel_layout;

// Held from reading a window's user data until the object there has a new reference.
std::mutex user_data_lock;

// Where `value` lies between `from` and `to`, on a scale from 0 to `end`.
int Scale(int value, int from, int to, int end) {
  // From 10 to 110 with an end of 1000, 30 gives 200 and 5 counts as 10, so 0. The 64 bits keep
  // the product from overflowing; `from` and `to` must differ.
  return int64_t{std::clamp(value, from, to) - from} * end / (to - from);
}

}  // namespace

std::shared_ptr<PanelWindow> PanelWindow::Create(HWND parent, std::shared_ptr<base::Lock> lock,
                                                 const ParameterPanel* panel, Listener* listener) {
  std::shared_ptr<PanelWindow> window(new PanelWindow(std::move(lock), panel, listener));
  window->handle_ =
      CreateWindowW(L"Parameters", parent, 0, 0, Width(kPanel), Height(kPanel), &Procedure);
  // Messages that come before this find no object and get the default treatment.
  return SetWindowUserData(window->handle_, window.get()) ? window : nullptr;
}

void PanelWindow::Destroy() {
  // A message that has its reference but still waits for the lock stops at this null in Handle.
  listener_ = nullptr;
  {
    std::lock_guard hold(user_data_lock);
    SetWindowUserData(handle_, nullptr);
  }
  DestroyWindow(handle_);
}

void PanelWindow::Show() {
  // A panel shown again starts with its list closed and no drag.
  gesture_ = {};
  MoveWindow(handle_, 0, 0, Width(kPanel), Height(kPanel));
  // Now, for a host whose own toolkit doesn't serve our messages yet.
  Paint();
  ShowWindow(handle_, TRUE);
}

LRESULT PanelWindow::Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  std::shared_ptr<PanelWindow> self;
  {
    std::lock_guard hold(user_data_lock);
    if (void* data = GetWindowUserData(window)) {
      self = static_cast<PanelWindow*>(data)->shared_from_this();
    }
  }
  // Outside user_data_lock, since Handle takes *lock_: holding one while waiting for the other
  // could block against a Destroy called under *lock_. `self` keeps the object alive until Handle
  // is done, whatever the listener lets go.
  if (self) self->Handle(message, PointerX(lparam), PointerY(lparam));
  return DefWindowProcW(window, message, wparam, lparam);
}

void PanelWindow::Handle(UINT message, int x, int y) {
  base::AutoLock hold(*lock_);
  if (!listener_) return;
  switch (message) {
    case WM_PAINT: return Paint();
    case WM_LBUTTONDOWN:
      OnButtonDown(x, y);
      // The press is the first step of a drag: the thumb jumps to the pointer, and gesture_.thumb
      // is set before it is painted or reported.
      OnDrag(x, y);
      break;
    case WM_MOUSEMOVE:
      if (gesture_.drag == PanelGesture::kNothing) return;
      OnDrag(x, y);
      break;
    case WM_LBUTTONUP:
      OnDrag(x, y);
      OnButtonUp();
      break;
    default: return;
  }
  InvalidateRect(handle_, nullptr);
}

void PanelWindow::Paint() {
  BeginPaint(handle_, nullptr);
  DrawOnWindow(handle_, [this](const Surface& surface) { PaintPanel(surface, *panel_, gesture_); });
  EndPaint(handle_);
}

void PanelWindow::OnButtonDown(int x, int y) {
  gesture_.drag = PanelGesture::kNothing;
  if (gesture_.dropped_down) {
    OnButtonDownInOpenList(x, y);
  } else if (Contains(kList, x, y)) {
    gesture_.dropped_down = true;
    // Puts the selected row on top, or as near as the last page allows.
    ScrollTo(panel_->selected);
  } else if (Contains(kSlider, x, y)) {
    gesture_.drag = PanelGesture::kThumb;
  }
}

void PanelWindow::OnButtonDownInOpenList(int x, int y) {
  if (Contains(kPageUp, x, y)) return ScrollTo(gesture_.first_row - kRowCount);
  if (Contains(kPageDown, x, y)) return ScrollTo(gesture_.first_row + kRowCount);
  if (Contains(kScrollTrack, x, y)) {
    gesture_.drag = PanelGesture::kScrollBar;
    return;
  }
  // A press on a row or beside the list closes it; only the pages and the track leave it open.
  gesture_.dropped_down = false;
  // Good only together with Contains: just above the rows the negative difference rounds to 0 and
  // would pass for the first one.
  const int index = gesture_.first_row + (y - kRows.top) / kRowHeight;
  if (Contains(kRows, x, y) && index < std::ssize(panel_->parameters)) {
    listener_->OnParameterSelected(index);
  }
}

void PanelWindow::OnDrag(int x, int y) {
  if (gesture_.drag == PanelGesture::kThumb) {
    gesture_.thumb = Scale(x, kTravelStart, kTravelEnd, ParameterPanel::kSliderEnd);
  } else if (gesture_.drag == PanelGesture::kScrollBar) {
    // One less than the bottom, so that the track's last pixel already reaches the last page.
    ScrollTo(Scale(y, kScrollTrack.top, kScrollTrack.bottom - 1, LastPage(*panel_)));
  }
}

void PanelWindow::OnButtonUp() {
  // The drag is over before the listener is called. One of the scroll bar ends without a report.
  if (std::exchange(gesture_.drag, PanelGesture::kNothing) == PanelGesture::kThumb) {
    listener_->OnSliderReleased(gesture_.thumb);
  }
}

void PanelWindow::ScrollTo(int first_row) {
  gesture_.first_row = std::clamp(first_row, 0, LastPage(*panel_));
}

}  // namespace dsp
