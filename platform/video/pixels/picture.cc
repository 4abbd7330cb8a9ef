/*
 * Works out how the planes of a pixel format lie in one block, and allocates, clips, copies and
 * fills such pictures. PlaneSizes() is the base: Bytes() sums it, In() turns it into plane
 * pointers and CopyPixels() walks it, so the three agree on rounding. A PictureBuffer allocates by
 * these sizes and is counted in `living_buffers`, which buffers on all threads share.
 */
#include "platform/video/pixels/picture.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>

namespace video {
namespace {

constexpr int kStandardLines = 576;

std::atomic<int> living_buffers{0};

int Even(int side) { return side + side % 2; }

struct PlaneSize {
  int row_bytes = 0;
  int rows = 0;
};

// Rows are measured in bytes. Entries that a format doesn't use keep 0 rows, and loops over the
// planes rely on that.
std::array<PlaneSize, 3> PlaneSizes(PixelFormat format, int width, int height) {
  const int w = Even(width), h = Even(height);
  switch (format) {
    case PixelFormat::kRgb32: return {{{4 * width, height}}};
    case PixelFormat::kYuy2: return {{{2 * w, height}}};
    case PixelFormat::kNv12: return {{{w, h}, {w, h / 2}}};
    default: return {{{w, h}, {w / 2, h / 2}, {w / 2, h / 2}}};
  }
}

// Zeros are green in YUV.
void MakeBlack(const Picture& picture, int64_t bytes) {
  uint8_t* block = picture.planes[0];
  if (picture.format == PixelFormat::kYuy2) {
    // In little-endian memory this is 16, then 128: luma before chroma.
    std::fill_n(reinterpret_cast<uint16_t*>(block), bytes / 2, uint16_t{128 << 8 | 16});
  } else if (picture.format != PixelFormat::kRgb32) {
    // Two thirds are luma: 4 x 4 pixels have 16 bytes of 16, then 8 bytes of 128.
    std::memset(block, 16, bytes / 3 * 2);
    std::memset(block + bytes / 3 * 2, 128, bytes / 3);
  }
}

}  // namespace

std::optional<PixelFormat> PixelFormatOf(const GUID& subtype) {
  if (subtype == MEDIASUBTYPE_RGB32) return PixelFormat::kRgb32;
  if (subtype == MEDIASUBTYPE_NV12) return PixelFormat::kNv12;
  if (subtype == MEDIASUBTYPE_YV12) return PixelFormat::kYv12;
  if (subtype == MEDIASUBTYPE_YUY2) return PixelFormat::kYuy2;
  if (subtype == MEDIASUBTYPE_I420 || subtype == MEDIASUBTYPE_IYUV) return PixelFormat::kI420;
  return std::nullopt;
}

Picture Picture::Part(const RECT& area) const {
  const int left = std::clamp(area.left, 0, width), top = std::clamp(area.top, 0, height);
  Picture part = *this;
  // The right edge is never taken left of the left one, so an area outside the picture gets width
  // 0, not a negative one.
  part.width = std::clamp(area.right, left, width) - left;
  part.height = std::clamp(area.bottom, top, height) - top;
  part.planes[0] = reinterpret_cast<uint8_t*>(Row(top) + left);
  return part;
}

bool PictureLayout::IsValid() const {
  return std::min(width, height) >= 1 && std::max(width, height) <= kLargestSide;
}

int64_t PictureLayout::Bytes() const {
  int64_t bytes = 0;
  for (const PlaneSize& plane : PlaneSizes(format, width, height)) {
    bytes += int64_t{plane.row_bytes} * plane.rows;
  }
  return bytes;
}

Picture PictureLayout::In(uint8_t* block) const {
  Picture picture{format, width, height};
  picture.matrix = height > kStandardLines ? ColourMatrix::kBt709 : ColourMatrix::kBt601;
  const auto sizes = PlaneSizes(format, width, height);
  for (size_t i = 0; i < sizes.size() && sizes[i].rows > 0; ++i) {
    picture.planes[i] = block;
    picture.strides[i] = sizes[i].row_bytes;
    block += int64_t{sizes[i].row_bytes} * sizes[i].rows;
  }
  // YV12 stores V before U. Both planes have the same stride, so the pointers alone change places.
  if (format == PixelFormat::kYv12) std::swap(picture.planes[1], picture.planes[2]);
  return picture;
}

bool PictureBuffer::Allocate(const PictureLayout& layout) {
  // After a failure `layout_` still holds an older layout, so the block is asked too. A matrix set
  // earlier stays along with the pixels.
  if (block_ && layout == layout_) return true;
  block_ = nullptr;
  picture_ = {};
  if (!layout.IsValid()) return false;
  block_.reset(static_cast<uint8_t*>(std::calloc(layout.Bytes() + kPicturePadding, 1)));
  // unique_ptr skips its deleter for null, so a failed allocation leaves the count alone.
  if (!block_) return false;
  ++living_buffers;
  layout_ = layout;
  picture_ = layout.In(block_.get());
  MakeBlack(picture_, layout.Bytes());
  return true;
}

void PictureBuffer::FreeBlock::operator()(uint8_t* block) const {
  std::free(block);
  --living_buffers;
}

int PictureBuffer::LivingCount() { return living_buffers; }

void CopyPixels(const Picture& from, const Picture& to) {
  const auto sizes =
      PlaneSizes(from.format, std::min(from.width, to.width), std::min(from.height, to.height));
  for (size_t i = 0; i < sizes.size(); ++i) {
    for (ptrdiff_t y = 0; y < sizes[i].rows; ++y) {
      std::memcpy(to.planes[i] + y * to.strides[i], from.planes[i] + y * from.strides[i],
                  sizes[i].row_bytes);
    }
  }
}

void FillPixels(const Picture& picture, uint32_t colour) {
  // An empty Part() may point just past the last row, where the fill below would write.
  if (picture.height == 0) return;
  std::fill_n(picture.Row(0), picture.width, colour);
  for (int y = 1; y < picture.height; ++y) {
    std::memcpy(picture.Row(y), picture.Row(0), sizeof(colour) * picture.width);
  }
}

}  // namespace video
