/*
 * Turns a media type into a checked layout, aspect ratio and frame time, and later lays that
 * layout over a sample's memory.
 */
#include "platform/video/pixels/picture_type.h"

#include <algorithm>

namespace video {

std::optional<PictureType> PictureType::Read(const MediaType& type) {
  const auto* info = type.Format<VIDEOINFOHEADER2>();
  const std::optional<PixelFormat> format = PixelFormatOf(type.subtype);
  if (type.major_type != MEDIATYPE_Video || type.format_type != FORMAT_VideoInfo2 || !info ||
      !format) {
    return std::nullopt;
  }
  const LONG height = info->bmiHeader.biHeight;
  // Comes before std::abs, which the lowest LONG would overflow. A positive height means bottom-up
  // rows for RGB; for YUV the sign is dropped.
  if (height < -kLargestSide || (format == PixelFormat::kRgb32 && height > 0)) return std::nullopt;

  PictureType read{{*format, info->bmiHeader.biWidth, std::abs(height)}};
  if (!read.layout.IsValid()) return std::nullopt;
  read.aspect = {static_cast<LONG>(info->dwPictAspectRatioX),
                 static_cast<LONG>(info->dwPictAspectRatioY)};
  // Values too big for a LONG have turned negative above, so they too are replaced by the
  // picture's own sides, which means square pixels.
  if (read.aspect.cx <= 0 || read.aspect.cy <= 0) {
    read.aspect = {read.layout.width, read.layout.height};
  }
  read.frame_time = std::max(REFERENCE_TIME{info->AvgTimePerFrame}, REFERENCE_TIME{0});
  return read;
}

std::optional<PictureType> PictureType::ReadYuv(const MediaType& type) {
  // Read() alone would also take I420, IYUV and RGB32.
  const bool taken = type.subtype == MEDIASUBTYPE_NV12 || type.subtype == MEDIASUBTYPE_YV12 ||
                     type.subtype == MEDIASUBTYPE_YUY2;
  return taken ? Read(type) : std::nullopt;
}

std::optional<Picture> PictureType::PictureIn(IMediaSample* sample) const {
  BYTE* block = nullptr;
  if (FAILED(sample->GetPointer(&block)) || sample->GetSize() < layout.Bytes()) return std::nullopt;
  return layout.In(block);
}

}  // namespace video
