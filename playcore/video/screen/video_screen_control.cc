/*
 * Chooses, attaches and releases the control for a renderer, and holds what the kinds of control
 * share: the window, the aspect ratio, the dimming and the still image. CreateVideoScreenControl
 * registers the control before it attaches and fits it, and takes it out again if Attach refuses.
 * The still image is set on one thread and painted on another, so a mutex guards it.
 */
#include "playcore/video/screen/video_screen_control.h"

#include "common/unknown.h"
#include "playcore/video/deinterlacing.h"
#include "playcore/video/screen/dimming_overlay.h"
#include "playcore/video/screen/evr_video_screen_control.h"
#include "playcore/video/screen/video_screen_control_registry.h"
#include "playcore/video/screen/windowed_video_screen_control.h"
#include "playcore/video/screen/windowless_video_screen_control.h"

namespace playcore {
namespace {

// The first interface that the renderer offers decides: IMFGetService, then IVideoWindow, then
// IVMRFilterConfig; without any of them the result is null. Where the size can't be queried,
// aspect keeps its zeros and the constructor makes it 3:2.
scoped_refptr<VideoScreenControl> MakeControl(HWND window, IBaseFilter* renderer) {
  if (zenmo::Query<IMFGetService>(renderer)) return new EVRVideoScreenControl(window, renderer);
  SIZE aspect{};
  if (const auto video_window = zenmo::Query<IVideoWindow>(renderer)) {
    if (const auto video = zenmo::Query<IBasicVideo2>(renderer)) {
      video->GetPreferredAspectRatio(&aspect.cx, &aspect.cy);
    }
    return new WindowedVideoScreenControl(window, video_window.get(), aspect);
  }
  const auto config = QueryVmr<IVMRFilterConfig>(renderer);
  if (!config) return nullptr;
  if (const auto control = QueryVmr<IVMRWindowlessControl>(renderer)) {
    control->GetNativeVideoSize(nullptr, nullptr, &aspect.cx, &aspect.cy);
  }
  return new WindowlessVideoScreenControl(window, config.get(), aspect);
}

}  // namespace

VideoScreenControl::VideoScreenControl(HWND window, IUnknown* renderer, SIZE aspect)
    : window_(window),
      renderer_(zenmo::Query<IUnknown>(renderer)),
      aspect_(aspect.cx > 0 && aspect.cy > 0 ? aspect : SIZE{3, 2}) {}

void VideoScreenControl::FitToWindow() {
  RECT bounds;
  // The bounds are read again after OnSize: if the window went from 400 to 700 wide meanwhile, the
  // renderer may have been given 400 last, and another round corrects it.
  do {
    bounds = video::WindowBounds(window_);
    OnSize(Width(bounds), Height(bounds));
  } while (bounds != video::WindowBounds(window_));
}

bool VideoScreenControl::SetDimmed(bool dimmed) {
  // The flag is set before the outcome is known, so the installation is tried once; later calls go
  // straight to the update.
  if (!std::exchange(overlay_installed_, true) && FAILED(InstallDimmingOverlay(GetRenderer()))) {
    return false;
  }
  UpdateDimmingOverlay(GetRenderer(), dimmed);
  return true;
}

void VideoScreenControl::SetStillImage(StillImage image) {
  if (image) PrepareStillImage(image.get());
  // The darkening is done by now, so painting waits for no more than the swap. The earlier image
  // leaves in the parameter, which outlives the lock.
  std::lock_guard hold(still_mutex_);
  std::swap(still_image_, image);
}

bool VideoScreenControl::DrawStill() const {
  // Held while drawing, so that SetStillImage can't return in the middle of it and have the old
  // picture finished over newer ones.
  std::lock_guard hold(still_mutex_);
  if (still_image_) DrawStillImage(window_, aspect_, still_image_.get());
  return still_image_ != nullptr;
}

RECT VideoScreenControl::Letterbox(const RECT& bounds) const {
  return video::ComputeLetterboxRect(bounds, aspect_.cx, aspect_.cy);
}

scoped_refptr<VideoScreenControl> CreateVideoScreenControl(HWND window, IBaseFilter* renderer) {
  if (!renderer) return nullptr;
  SelectDeinterlaceMode(renderer);
  scoped_refptr<VideoScreenControl> control = MakeControl(window, renderer);
  if (!control) return nullptr;
  // Comes before Attach and FitToWindow, so that a resize during either reaches the control as a
  // message.
  VideoScreenControlRegistry::GetInstance()->Add(control.get());
  if (!control->Attach()) {
    ReleaseVideoScreenControl(control.get());
    return nullptr;
  }
  control->FitToWindow();
  // A window keeps what was drawn in it: that would show beside the picture.
  video::FillBlack(window, {video::WindowBounds(window)});
  return control;
}

void ReleaseVideoScreenControl(VideoScreenControl* control) {
  if (!control || !VideoScreenControlRegistry::GetInstance()->Remove(control)) return;
  // Else an old still image would come to light from under the renderer's window.
  video::FillBlack(control->window(), {video::WindowBounds(control->window())});
}

}  // namespace playcore
