// Binds a connected video renderer to the host's window: keeps the picture fitted,
// repaints it, and holds it, darkened, while nothing plays.
#pragma once

#include <mutex>

#include "platform/graph/interfaces.h"
#include "playcore/video/screen/still_image.h"

namespace playcore {

// The On operations belong to the window's thread, all others to the playback thread.
// Whatever the renderer refuses leaves things as they were.
class VideoScreenControl : public base::RefCountedThreadSafe<VideoScreenControl> {
 public:
  // False when the renderer can't be driven.
  virtual bool Attach() = 0;
  // Calls OnSize until the window keeps its size: the host may resize it meanwhile, and then
  // the window's thread may be faster.
  void FitToWindow();

  // Whether the picture is held with SetDimmed, and not with a still image.
  virtual bool SupportsDimming() const { return false; }
  // Of the pictures that are mixed from now on. False when the first call can't install
  // the overlay.
  bool SetDimmed(bool dimmed);

  // Empty when the renderer has none.
  virtual StillImage CaptureCurrentImage() { return nullptr; }
  // Darkens it, and shows it in place of the video; an empty one brings the video back.
  virtual void SetStillImage(StillImage image);

  virtual void OnSize(int width, int height) = 0;
  virtual void OnPaint() = 0;

  HWND window() const { return window_; }
  IUnknown* GetRenderer() const { return renderer_.get(); }

 protected:
  friend class base::RefCountedThreadSafe<VideoScreenControl>;

  // An aspect ratio with a 0 in it stands for 3:2.
  VideoScreenControl(HWND window, IUnknown* renderer, SIZE aspect);
  virtual ~VideoScreenControl() = default;

  // Where the picture stands in a window of these bounds.
  RECT Letterbox(const RECT& bounds) const;
  // False when there is no still image. Once SetStillImage has returned, an earlier one isn't
  // drawn any more: it would cover the pictures that have come since.
  bool DrawStill() const;

  // Calls `paint` if anything is invalid, and shows all that it draws as one change.
  template <class Painter>
  void Paint(Painter paint) const {
    if (!GetUpdateRect(window_, nullptr) || !BeginPaint(window_, nullptr)) return;
    paint();
    EndPaint(window_);
  }

 private:
  const HWND window_;
  const scoped_refptr<IUnknown> renderer_;
  const SIZE aspect_;
  bool overlay_installed_ = false;

  mutable std::mutex still_mutex_;
  StillImage still_image_;
};

// The kind of control that suits the renderer, attached; the window's messages pass through
// it from now on. Null when the renderer can't be driven.
scoped_refptr<VideoScreenControl> CreateVideoScreenControl(HWND window, IBaseFilter* renderer);
// Gives the window back to the host, black, unless a newer control has it. Null is ignored.
void ReleaseVideoScreenControl(VideoScreenControl* control);

}  // namespace playcore
