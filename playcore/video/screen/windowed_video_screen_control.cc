/*
 * Makes the renderer's own window a child of the host's and keeps it at the letterboxed place. To
 * hold a picture, SetStillImage stores it in the base class and hides the child, and OnPaint then
 * draws it on the host's window. Without a still image, OnPaint blackens what lies around the
 * child.
 */
#include "playcore/video/screen/windowed_video_screen_control.h"

#include "common/unknown.h"

namespace playcore {

WindowedVideoScreenControl::WindowedVideoScreenControl(HWND window, IVideoWindow* renderer,
                                                       SIZE aspect)
    : VideoScreenControl(window, renderer, aspect),
      video_window_(renderer),
      video_(zenmo::Query<IBasicVideo>(renderer)) {}

bool WindowedVideoScreenControl::Attach() {
  // CaptureCurrentImage uses video_ unchecked and relies on this refusal.
  if (!video_) return false;
  // Mouse and keyboard messages of the child go to the host's window.
  video_window_->put_MessageDrain(window());
  const RECT bounds = video::WindowBounds(window());
  OnSize(Width(bounds), Height(bounds));
  video_window_->put_Owner(window());
  video_window_->put_WindowStyle(WS_CHILD | WS_CLIPSIBLINGS);
  video_window_->put_WindowStyleEx(0);
  video_window_->put_WindowState(SW_SHOWNORMAL);
  video_window_->put_Visible(OATRUE);
  // Otherwise the renderer could show its window by itself when the graph starts, over a still
  // image.
  video_window_->put_AutoShow(OAFALSE);
  return GetRenderer() != nullptr;
}

StillImage WindowedVideoScreenControl::CaptureCurrentImage() {
  LONG size = 0;
  // Without a buffer, the call reports the size needed.
  if (FAILED(video_->GetCurrentImage(&size, nullptr)) || size <= 0) return nullptr;
  TaskMemory<BYTE> image(static_cast<BYTE*>(CoTaskMemAlloc(size)));
  if (!image || FAILED(video_->GetCurrentImage(&size, reinterpret_cast<LONG*>(image.get())))) {
    return nullptr;
  }
  return image;
}

void WindowedVideoScreenControl::SetStillImage(StillImage image) {
  // Has to be read before image is moved from.
  const LONG wanted = image ? OAFALSE : OATRUE;
  VideoScreenControl::SetStillImage(std::move(image));
  LONG visible = OAFALSE;
  video_window_->get_Visible(&visible);
  video_window_->put_Visible(wanted);
  // Showing or hiding the child makes the system repaint by itself. If it was hidden already, as
  // when one still image replaces another, nothing would be invalid without this.
  if (visible == wanted) InvalidateRect(window(), nullptr);
}

void WindowedVideoScreenControl::OnSize(int width, int height) {
  const RECT place = Letterbox({0, 0, width, height});
  video_window_->SetWindowPosition(place.left, place.top, Width(place), Height(place));
}

void WindowedVideoScreenControl::OnPaint() {
  Paint([this] {
    if (DrawStill()) return;
    // A hold in the middle of a resize may have left its picture at the old place.
    video::FillBlackAround(window(), Letterbox(video::WindowBounds(window())));
  });
}

}  // namespace playcore
