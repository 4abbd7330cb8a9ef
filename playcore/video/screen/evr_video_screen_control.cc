/*
 * Passes the window's size and paint messages on to the renderer's IMFVideoDisplayControl. The
 * constructor asks the renderer for that interface, Attach gives it the window and a first
 * position, and OnSize and OnPaint then work through the same pointer.
 */
#include "playcore/video/screen/evr_video_screen_control.h"

namespace playcore {

// The empty aspect becomes 3:2 in the base class, without effect here: no method of this class
// calls Letterbox.
EVRVideoScreenControl::EVRVideoScreenControl(HWND window, IBaseFilter* renderer)
    : VideoScreenControl(window, renderer, {}) {
  // On failure display_ stays null, which Attach reports and the On operations check.
  MFGetService(renderer, MR_VIDEO_RENDER_SERVICE, &display_);
}

bool EVRVideoScreenControl::Attach() {
  if (!display_ || FAILED(display_->SetVideoWindow(window()))) return false;
  const RECT bounds = video::WindowBounds(window());
  if (FAILED(display_->SetVideoPosition(nullptr, &bounds))) return false;
  display_->SetRenderingPrefs(MFVideoRenderPrefs_AllowScaling | MFVideoRenderPrefs_AllowBatching |
                              MFVideoRenderPrefs_AllowOutputThrottling |
                              MFVideoRenderPrefs_DoNotClipToDevice);
  return true;
}

void EVRVideoScreenControl::OnSize(int width, int height) {
  const NormalizedRect whole{0, 0, 1, 1};
  const RECT bounds{0, 0, width, height};
  if (display_) display_->SetVideoPosition(&whole, &bounds);
}

void EVRVideoScreenControl::OnPaint() {
  if (!display_) return;
  Paint([this] {
    // Between a resize and its message, pictures still go to the old place.
    video::FillBlack(window(), {video::WindowBounds(window())});
    display_->RepaintVideo();
  });
}

}  // namespace playcore
