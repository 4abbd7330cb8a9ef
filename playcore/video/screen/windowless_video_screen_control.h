// For a VMR that draws into the host's window, by itself or through an
// allocator-presenter. While a still image shows, the video is shrunk to one pixel.
#pragma once

#include "platform/video/renderers/vmr_interfaces.h"
#include "playcore/video/screen/video_screen_control.h"

namespace playcore {

class WindowlessVideoScreenControl : public VideoScreenControl {
 public:
  WindowlessVideoScreenControl(HWND window, IVMRFilterConfig* renderer, SIZE aspect);

  bool Attach() override { return control_ != nullptr; }
  StillImage CaptureCurrentImage() override;
  void SetStillImage(StillImage image) override;
  void OnSize(int width, int height) override;
  void OnPaint() override;

 private:
  const scoped_refptr<IVMRWindowlessControl> control_;  // null when Attach fails
};

}  // namespace playcore
