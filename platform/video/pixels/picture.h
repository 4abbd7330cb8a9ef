// Uncompressed pictures, and how they lie in memory.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "platform/graph/media_type.h"

constexpr uint32_t FourCC(const char (&text)[5]) {
  return text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24;
}

inline constexpr DWORD BI_RGB = 0;

inline constexpr GUID MEDIASUBTYPE_NV12 = SubtypeOfTag(FourCC("NV12"));
inline constexpr GUID MEDIASUBTYPE_YV12 = SubtypeOfTag(FourCC("YV12"));
inline constexpr GUID MEDIASUBTYPE_YUY2 = SubtypeOfTag(FourCC("YUY2"));
inline constexpr GUID MEDIASUBTYPE_I420 = SubtypeOfTag(FourCC("I420"));
inline constexpr GUID MEDIASUBTYPE_IYUV = SubtypeOfTag(FourCC("IYUV"));
inline constexpr GUID MEDIASUBTYPE_RGB32 = GUID::Parse("E436EB7E-524F-11CE-9F53-0020AF0BA770");

namespace video {

inline constexpr int kLargestSide = 8192;
// Vector instructions read a little beyond a picture: its buffer has this much more.
inline constexpr int kPicturePadding = 64;

enum class PixelFormat { kRgb32, kNv12, kYv12, kI420, kYuy2 };
// Of YUV pictures, whose range is 16 to 235.
enum class ColourMatrix { kBt601, kBt709 };

std::optional<PixelFormat> PixelFormatOf(const GUID& subtype);

// Pixels that somebody else owns, from top to bottom. Planes are in the order Y, U, V.
struct Picture {
  PixelFormat format = PixelFormat::kRgb32;
  int width = 0;
  int height = 0;
  std::array<uint8_t*, 4> planes{};
  std::array<int, 4> strides{};
  ColourMatrix matrix = ColourMatrix::kBt601;

  RECT bounds() const { return {0, 0, width, height}; }
  // Of an RGB picture.
  uint32_t* Row(int y) const {
    return reinterpret_cast<uint32_t*>(planes[0] + ptrdiff_t{y} * strides[0]);
  }
  // Of an RGB picture: what it has of that area.
  Picture Part(const RECT& area) const;
};

// A picture in one block, plane after plane. The sides of YUV planes are rounded up to
// even numbers.
struct PictureLayout {
  PixelFormat format = PixelFormat::kRgb32;
  int width = 0;
  int height = 0;

  bool IsValid() const;  // the sides are 1 to kLargestSide
  int64_t Bytes() const;
  // Its matrix is BT.601 up to 576 lines, and BT.709 above.
  Picture In(uint8_t* block) const;
  bool operator==(const PictureLayout&) const = default;
};

// Owns the memory of a picture.
class PictureBuffer {
 public:
  // Keeps the pixels when it has that layout already, else they are black. False, and it
  // is empty, when the layout is invalid or there is no memory.
  bool Allocate(const PictureLayout& layout);

  bool empty() const { return !block_; }
  const Picture& picture() const { return picture_; }
  void set_matrix(ColourMatrix matrix) { picture_.matrix = matrix; }

  // Of this library: how many hold memory now.
  static int LivingCount();

 private:
  struct FreeBlock {
    void operator()(uint8_t* block) const;
  };

  PictureLayout layout_;
  std::unique_ptr<uint8_t, FreeBlock> block_;
  Picture picture_;
};

// Between pictures of one format: as much as both have, from the top-left corner.
void CopyPixels(const Picture& from, const Picture& to);
// Of an RGB picture. The colour is 0xRRGGBB.
void FillPixels(const Picture& picture, uint32_t colour);

}  // namespace video
