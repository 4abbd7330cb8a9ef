/*
 * Finds size, aspect and decoder data in four kinds of format block. Two kinds begin with
 * VIDEOINFOHEADER and two with VIDEOINFOHEADER2, and the MPEG ones carry a counted sequence header
 * behind that. GetVideoFormatInfo starts from the bitmap header, lets a sequence header overrule
 * it, and reduces the ratio last.
 */
#include "playcore/formats/h264/video_format.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace playcore {
namespace {

// Where the length of the sequence header stands, and where its bytes do.
constexpr size_t kMpeg1Length = 92, kMpeg1Header = 96;
constexpr size_t kMpeg2Length = offsetof(MPEG2VIDEOINFO, cbSequenceHeader);
constexpr size_t kMpeg2Header = offsetof(MPEG2VIDEOINFO, dwSequenceHeader);

// ISO/IEC 11172-2, by code.
constexpr double kPelAspectRatios[16] = {1.0,    1.0,    0.6735, 0.7031, 0.7615, 0.8055,
                                         0.8437, 0.8935, 0.9157, 0.9815, 1.0255, 1.0695,
                                         1.0950, 1.1575, 1.2015, 1.0};

bool HasFirstHeader(const MediaType& type) {
  return type.format_type == FORMAT_VideoInfo || type.format_type == FORMAT_MPEGVideo;
}

bool HasSecondHeader(const MediaType& type) {
  return type.format_type == FORMAT_VideoInfo2 || type.format_type == FORMAT_MPEG2Video;
}

// An offset past the end is cut to it and gives an empty span.
std::span<const BYTE> From(const MediaType& type, size_t offset) {
  return std::span(type.format).subspan(std::min(offset, type.format.size()));
}

// The length stands before the bytes, so when there are bytes the length is inside the block too.
// One that claims more than the block holds gives nothing, not a part.
std::span<const BYTE> Counted(const MediaType& type, size_t length_at, size_t bytes_at) {
  const std::span<const BYTE> bytes = From(type, bytes_at);
  DWORD length = 0;
  if (!bytes.empty()) std::memcpy(&length, &type.format[length_at], sizeof(length));
  return length <= bytes.size() ? bytes.first(length) : std::span<const BYTE>();
}

void ReadSequenceHeader(const MediaType& type, VideoFormatInfo* info) {
  constexpr BYTE kStartCode[] = {0x00, 0x00, 0x01, 0xB3};
  const std::span<const BYTE> header = GetExtraData(type);
  if (header.size() < 8 || !std::ranges::equal(header.first(4), kStartCode)) return;
  // Width and height have 12 bits each and share the middle byte: 0x16 0x00 0xF0 is 352 x 240.
  info->aspect_x = info->width = header[4] << 4 | header[5] >> 4;
  info->aspect_y = info->height = (header[5] & 0x0F) << 8 | header[6];
  const int code = header[7] >> 4;
  // In MPEG-1 the code tells the shape of a pixel: code 12 is 1.0950, so 352 becomes 321, and
  // 321:240 is later reduced to 107:80. In MPEG-2 codes 2 to 4 tell the shape of the whole
  // picture; others leave width to height.
  if (type.format_type == FORMAT_MPEGVideo) {
    info->aspect_x = static_cast<int64_t>(info->width / kPelAspectRatios[code] + 0.5);
  } else if (code >= 2 && code <= 4) {
    constexpr std::pair<int, int> kRatios[] = {{4, 3}, {16, 9}, {221, 100}};
    std::tie(info->aspect_x, info->aspect_y) = kRatios[code - 2];
  }
}

}  // namespace

std::optional<BITMAPINFOHEADER> GetBitmapInfoHeader(const MediaType& type) {
  // The length alone does not tell which header it is, so the format type is asked as well.
  const auto* first = type.Format<VIDEOINFOHEADER>();
  const auto* second = type.Format<VIDEOINFOHEADER2>();
  if (HasFirstHeader(type) && first) return first->bmiHeader;
  if (HasSecondHeader(type) && second) return second->bmiHeader;
  return std::nullopt;
}

std::span<const BYTE> GetExtraData(const MediaType& type) {
  if (type.format_type == FORMAT_VideoInfo) return From(type, sizeof(VIDEOINFOHEADER));
  if (type.format_type == FORMAT_VideoInfo2) return From(type, sizeof(VIDEOINFOHEADER2));
  if (type.format_type == FORMAT_MPEGVideo) return Counted(type, kMpeg1Length, kMpeg1Header);
  if (type.format_type == FORMAT_MPEG2Video) return Counted(type, kMpeg2Length, kMpeg2Header);
  return {};
}

std::optional<VideoFormatInfo> GetVideoFormatInfo(const MediaType& type) {
  const std::optional<BITMAPINFOHEADER> header = GetBitmapInfoHeader(type);
  if (!header) return std::nullopt;
  VideoFormatInfo info{header->biWidth, header->biHeight};
  if (HasFirstHeader(type)) {
    // Widened first, as the product can pass 32 bits: 64,000,000 * 720 to 45,000,000 * 576 is
    // 16:9.
    info.aspect_x = int64_t{header->biYPelsPerMeter} * info.width;
    info.aspect_y = int64_t{header->biXPelsPerMeter} * info.height;
  } else {
    info.aspect_x = type.Format<VIDEOINFOHEADER2>()->dwPictAspectRatioX;
    info.aspect_y = type.Format<VIDEOINFOHEADER2>()->dwPictAspectRatioY;
  }
  // No ratio told means square pixels: 640 x 480 becomes 4:3.
  if (info.aspect_x == 0) {
    info.aspect_x = info.width;
    info.aspect_y = info.height;
  }
  if (type.format_type == FORMAT_MPEGVideo || type.format_type == FORMAT_MPEG2Video) {
    ReadSequenceHeader(type, &info);
  }
  // The divisor is 0 only if both values are, and then there is nothing to divide.
  if (const int64_t divisor = std::gcd(info.aspect_x, info.aspect_y)) {
    info.aspect_x /= divisor;
    info.aspect_y /= divisor;
  }
  return info;
}

}  // namespace playcore
