// For the EVR, whose presenter fits and repaints the picture, and whose mixer dims it.
#pragma once

#include "platform/video/evr/evr_interfaces.h"
#include "playcore/video/screen/video_screen_control.h"

namespace playcore {

class EVRVideoScreenControl : public VideoScreenControl {
 public:
  EVRVideoScreenControl(HWND window, IBaseFilter* renderer);

  bool Attach() override;
  bool SupportsDimming() const override { return true; }
  void SetStillImage(StillImage) override {}
  void OnSize(int width, int height) override;
  void OnPaint() override;

 private:
  scoped_refptr<IMFVideoDisplayControl> display_;  // null when Attach fails
};

}  // namespace playcore
