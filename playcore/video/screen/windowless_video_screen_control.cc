/*
 * Has a VMR draw straight into the host's window, where video and still image share the same
 * surface. SetStillImage shrinks or refits the video accordingly, and OnPaint draws whichever of
 * the two is current.
 */
#include "playcore/video/screen/windowless_video_screen_control.h"

namespace playcore {

WindowlessVideoScreenControl::WindowlessVideoScreenControl(HWND window, IVMRFilterConfig* renderer,
                                                           SIZE aspect)
    : VideoScreenControl(window, renderer, aspect),
      control_(QueryVmr<IVMRWindowlessControl>(renderer)) {}

StillImage WindowlessVideoScreenControl::CaptureCurrentImage() {
  BYTE* image = nullptr;
  if (FAILED(control_->GetCurrentImage(&image))) return nullptr;
  // The renderer allocates the image, and from here on we own it.
  return TaskMemory<BYTE>(image);
}

void WindowlessVideoScreenControl::SetStillImage(StillImage image) {
  // Only one of the two is ever drawn.
  const bool shows_video = !image;
  // The video shrinks before the image is set and grows after it has been cleared, so that the two
  // don't overlap.
  if (!shows_video) {
    const RECT one_pixel{0, 0, 1, 1};
    control_->SetVideoPosition(nullptr, &one_pixel);
  }
  VideoScreenControl::SetStillImage(std::move(image));
  if (shows_video) FitToWindow();
  InvalidateRect(window(), nullptr);
}

void WindowlessVideoScreenControl::OnSize(int width, int height) {
  const RECT bounds{0, 0, width, height};
  // Messages arrive from registration on, before Attach has refused a null control_.
  if (control_) control_->SetVideoPosition(nullptr, &bounds);
}

void WindowlessVideoScreenControl::OnPaint() {
  if (!control_) return;
  Paint([this] {
    if (DrawStill()) return;
    control_->RepaintVideo(window());
    video::FillBlackAround(window(), Letterbox(video::WindowBounds(window())));
  });
}

}  // namespace playcore
