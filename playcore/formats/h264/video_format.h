// Reads the format blocks of video media types. A block that is too short, or of another
// format type, gives nothing.
#pragma once

#include <optional>
#include <span>

#include "platform/graph/media_type.h"

namespace playcore {

inline constexpr GUID FORMAT_MPEGVideo = GUID::Parse("05589F82-C356-11CE-BF01-00AA0055595A");

struct VideoFormatInfo {
  int32_t width = 0;
  int32_t height = 0;
  // Of the whole picture, in lowest terms.
  int64_t aspect_x = 0;
  int64_t aspect_y = 0;

  bool operator==(const VideoFormatInfo&) const = default;
};

std::optional<BITMAPINFOHEADER> GetBitmapInfoHeader(const MediaType& type);
// An MPEG sequence header knows better than the block around it.
std::optional<VideoFormatInfo> GetVideoFormatInfo(const MediaType& type);
// What the block holds for the decoder: the sequence header, or all behind the structure.
std::span<const BYTE> GetExtraData(const MediaType& type);

}  // namespace playcore
