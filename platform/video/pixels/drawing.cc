/*
 * Draws pictures and black areas into windows and builds packed bitmaps, all as 32-bit RGB.
 * DrawOnWindow hands over a surface, which is wrapped as a Picture so that Part() can cut an area
 * down to what the window has. A painted picture is first scaled to the full size of its place,
 * before the window is touched, and then its visible part is copied.
 */
#include "platform/video/pixels/drawing.h"

#include <algorithm>
#include <cstring>

namespace video {
namespace {

Picture PictureOf(const Surface& surface) {
  return PictureLayout{PixelFormat::kRgb32, surface.width, surface.height}.In(
      reinterpret_cast<uint8_t*>(surface.pixels));
}

}  // namespace

RECT ComputeLetterboxRect(const RECT& bounds, int64_t aspect_x, int64_t aspect_y) {
  // The full height is tried first, and the full width when that is too wide: 16:9 in 400 x 500
  // would need 888 columns, so it becomes 400 x 225 with 137 rows above.
  int64_t width = Height(bounds) * aspect_x / aspect_y;
  int64_t height = Height(bounds);
  if (Width(bounds) < width) {
    width = Width(bounds);
    height = width * aspect_y / aspect_x;
  }
  const auto left = static_cast<LONG>(bounds.left + (Width(bounds) - width) / 2);
  const auto top = static_cast<LONG>(bounds.top + (Height(bounds) - height) / 2);
  return {left, top, static_cast<LONG>(left + width), static_cast<LONG>(top + height)};
}

RECT WindowBounds(HWND window) {
  RECT bounds{};
  GetClientRect(window, &bounds);
  return bounds;
}

bool FillBlack(HWND window, std::initializer_list<RECT> areas) {
  return DrawOnWindow(window, [&](const Surface& surface) {
    for (const RECT& area : areas) FillPixels(PictureOf(surface).Part(area), 0);
  });
}

bool FillBlackAround(HWND window, const RECT& inner) {
  // The strips run out to this edge without asking for the window's size, and Part() cuts them to
  // the surface. They overlap in the corners, which does no harm in one colour.
  constexpr LONG kEdge = kLargestWindowSide;
  return FillBlack(window, {{0, 0, kEdge, inner.top},
                            {0, inner.bottom, kEdge, kEdge},
                            {0, 0, inner.left, kEdge},
                            {inner.right, 0, kEdge, kEdge}});
}

bool PicturePainter::Draw(const Picture& picture, HWND window, const RECT& place) {
  if (Width(place) <= 1 && Height(place) <= 1) return true;
  if (!scaled_.Allocate({PixelFormat::kRgb32, Width(place), Height(place)}) ||
      !scaler_.Convert(picture, scaled_.picture())) {
    return false;
  }
  // In the picture's own coordinates: a place at -20 starts with column 20. The target is clipped
  // at the same edges, so both begin at the same pixel, and CopyPixels stops at the smaller size.
  const Picture visible =
      scaled_.picture().Part({-place.left, -place.top, Width(place), Height(place)});
  return DrawOnWindow(
      window, [&](const Surface& surface) { CopyPixels(visible, PictureOf(surface).Part(place)); });
}

TaskMemory<BYTE> MakePackedBitmap(const Picture& picture, RowOrder order) {
  const PictureLayout layout{PixelFormat::kRgb32, picture.width, picture.height};
  if (!layout.IsValid()) return nullptr;
  const BITMAPINFOHEADER header{sizeof(header),
                                picture.width,
                                order == RowOrder::kTopDown ? -picture.height : picture.height,
                                1,
                                32,
                                BI_RGB,
                                static_cast<DWORD>(layout.Bytes()),
                                0,
                                0,
                                0,
                                0};
  TaskMemory<BYTE> bitmap(static_cast<BYTE*>(CoTaskMemAlloc(sizeof(header) + layout.Bytes())));
  if (!bitmap) return nullptr;
  std::memcpy(bitmap.get(), &header, sizeof(header));
  Picture rows = layout.In(bitmap.get() + sizeof(header));
  // Starts at the last row in memory and steps backwards, so that Convert puts the picture's top
  // row there and its bottom row right behind the header.
  if (order == RowOrder::kBottomUp) {
    rows.planes[0] = reinterpret_cast<uint8_t*>(rows.Row(rows.height - 1));
    rows.strides[0] = -rows.strides[0];
  }
  return PictureScaler().Convert(picture, rows) ? std::move(bitmap) : nullptr;
}

}  // namespace video
