// Drawing pictures in windows. Any thread may; what lies outside the window is cut off.
#pragma once

#include <initializer_list>

#include "platform/shared/include/painting.h"
#include "platform/video/pixels/picture_scaler.h"
#include "platform/win32/task_memory.h"

namespace video {

// The largest rectangle of that aspect ratio in the middle of `bounds`. Both values of
// the ratio are above 0.
RECT ComputeLetterboxRect(const RECT& bounds, int64_t aspect_x, int64_t aspect_y);

// {0, 0, width, height}; empty for a dead window.
RECT WindowBounds(HWND window);

// False for a dead window.
bool FillBlack(HWND window, std::initializer_list<RECT> areas);
// All of the window that lies outside `inner`.
bool FillBlackAround(HWND window, const RECT& inner);

// Stretches pictures of any format into windows. One thread at a time.
class PicturePainter {
 public:
  explicit PicturePainter(PictureScaler::Quality quality = PictureScaler::Quality::kFast)
      : scaler_(quality) {}

  // False for a dead window, and when the picture can't be scaled that far. A place of
  // one pixel gets nothing: that is where a video is put out of the way.
  bool Draw(const Picture& picture, HWND window, const RECT& place);

 private:
  PictureScaler scaler_;
  PictureBuffer scaled_;  // others needn't wait for the window while it is filled
};

// A packed bitmap is a BITMAPINFOHEADER that the rows follow directly: from the bottom
// up when its height is positive.
enum class RowOrder { kBottomUp, kTopDown };
// With 32 bits a pixel, in task memory. Null when the picture can't be converted.
TaskMemory<BYTE> MakePackedBitmap(const Picture& picture, RowOrder order);

}  // namespace video
