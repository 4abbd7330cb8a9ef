/*
 * Darkens a packed bitmap in place and paints it, scaled, into a window. DrawStillImage relies on
 * PrepareStillImage having run first: it takes the height as positive and the rows as running from
 * the top down.
 */
#include "playcore/video/screen/still_image.h"

#include <algorithm>

namespace playcore {

void PrepareStillImage(BYTE* bitmap) {
  auto* header = reinterpret_cast<BITMAPINFOHEADER*>(bitmap);
  const bool bottom_up = header->biHeight > 0;
  header->biHeight = std::abs(header->biHeight);
  // Rows are padded to 4 bytes: 3 pixels of 24 bits make (72 + 31) / 32 * 4 = 12 bytes.
  const int64_t row_bytes = (int64_t{header->biBitCount} * header->biWidth + 31) / 32 * 4;
  BYTE* top = bitmap + sizeof(*header);
  BYTE* end = top + row_bytes * header->biHeight;
  // Both divisions round down: 255 becomes 255 - 31 - 127 = 97.
  std::transform(top, end, top, [](BYTE c) { return static_cast<BYTE>(c - c / 8 - c / 2); });
  // Swaps the outermost rows and moves inwards; the middle row of an odd number stays.
  for (; bottom_up && end - top > row_bytes; top += row_bytes, end -= row_bytes) {
    std::swap_ranges(top, top + row_bytes, end - row_bytes);
  }
}

void DrawStillImage(HWND window, SIZE aspect, BYTE* bitmap) {
  const auto* header = reinterpret_cast<BITMAPINFOHEADER*>(bitmap);
  if (header->biBitCount != 32) return;
  const video::PictureLayout layout{video::PixelFormat::kRgb32, header->biWidth, header->biHeight};
  // The scaler reads a little beyond a picture, and a packed bitmap ends with its last pixel.
  video::PictureBuffer padded;
  if (!padded.Allocate(layout)) return;
  video::CopyPixels(layout.In(bitmap + sizeof(*header)), padded.picture());

  const RECT place = video::ComputeLetterboxRect(video::WindowBounds(window), aspect.cx, aspect.cy);
  video::FillBlackAround(window, place);
  video::PicturePainter(video::PictureScaler::Quality::kSmooth)
      .Draw(padded.picture(), window, place);
}

}  // namespace playcore
