// For a renderer with a window of its own, which becomes a child of the host's. A still
// image is painted on the host's window while the child hides.
#pragma once

#include "platform/video/renderers/video_window.h"
#include "playcore/video/screen/video_screen_control.h"

namespace playcore {

class WindowedVideoScreenControl : public VideoScreenControl {
 public:
  WindowedVideoScreenControl(HWND window, IVideoWindow* renderer, SIZE aspect);

  bool Attach() override;
  StillImage CaptureCurrentImage() override;
  void SetStillImage(StillImage image) override;
  void OnSize(int width, int height) override;
  void OnPaint() override;

 private:
  const scoped_refptr<IVideoWindow> video_window_;
  const scoped_refptr<IBasicVideo> video_;  // may be null
};

}  // namespace playcore
