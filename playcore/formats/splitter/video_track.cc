/*
 * Builds the media types of a video track. The decoder configuration becomes an MPEG2VIDEOINFO
 * type behind those already in the list; then each type gets the frame time and, where its format
 * has room for it, the aspect ratio. Types in the older VIDEOINFOHEADER format stay as they are
 * and are offered once more, at the end, in the newer format.
 */
#include "playcore/formats/splitter/video_track.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

namespace playcore {
namespace {

// Text shorter than four letters leaves the remaining bytes 0, and longer text is cut off.
uint32_t TagOfText(const std::string& text) {
  uint32_t tag = 0;
  std::memcpy(&tag, text.data(), std::min(text.size(), sizeof(tag)));
  return tag;
}

MediaType Mpeg2VideoType(const VideoTrack& track, const std::vector<uint8_t>& config) {
  constexpr size_t kHeaderSize = offsetof(MPEG2VIDEOINFO, dwSequenceHeader);
  const uint32_t tag = TagOfText(track.fourcc);
  MediaType type;
  type.major_type = MEDIATYPE_Video;
  type.subtype = SubtypeOfTag(tag);
  type.format_type = FORMAT_MPEG2Video;
  type.sample_size = 512000;
  type.AllocateFormat<MPEG2VIDEOINFO>();
  auto* info = type.Format<MPEG2VIDEOINFO>();
  info->hdr.bmiHeader.biSize = sizeof(BITMAPINFOHEADER);
  info->hdr.bmiHeader.biWidth = track.pixel_width;
  info->hdr.bmiHeader.biHeight = track.pixel_height;
  info->hdr.bmiHeader.biPlanes = 1;
  info->hdr.bmiHeader.biBitCount = 24;
  info->hdr.bmiHeader.biCompression = tag;
  info->cbSequenceHeader = static_cast<DWORD>(config.size());
  info->dwProfile = track.profile;
  info->dwLevel = track.level;
  info->dwFlags = track.flags;
  // The structure ends in an array that stands for the start of the configuration. Cutting the
  // block there lets the real bytes follow the fields directly: 132 + 3 = 135 for three of them.
  // The insertion can move the block, so `info` must not be used after it.
  type.format.resize(kHeaderSize);
  type.format.insert(type.format.end(), config.begin(), config.end());
  return type;
}

int64_t FrameTime(const VideoTrack& track) {
  // Slower than a picture an hour is no frame rate.
  if (track.frame_rate > 1 / 3600.0) return static_cast<int64_t>(1e7 / track.frame_rate);
  // From nanoseconds to units of 100 ns. The 0 means unknown, and the caller then leaves the frame
  // time of its types alone.
  return track.default_duration > 0 ? track.default_duration / 100 : 0;
}

// The three video formats begin alike.
void SetFrameTime(MediaType* type, int64_t time) {
  // In a block of another format these bytes would be something else.
  if (type->format_type != FORMAT_VideoInfo && type->format_type != FORMAT_VideoInfo2 &&
      type->format_type != FORMAT_MPEG2Video) {
    return;
  }
  if (auto* info = type->Format<VIDEOINFOHEADER>()) info->AvgTimePerFrame = time;
}

void SetAspectRatio(MediaType* type, const VideoTrack& track) {
  // Also right for an MPEG2VIDEOINFO, which begins with this structure.
  auto* info = type->Format<VIDEOINFOHEADER2>();
  if (!info) return;
  info->dwPictAspectRatioX = track.display_width;
  info->dwPictAspectRatioY = track.display_height;
}

// The newer format has six more fields between the frame time and the bitmap
// header, the aspect ratio among them.
MediaType WithAspectRatio(const MediaType& type, const VideoTrack& track) {
  MediaType wider = type;
  wider.format_type = FORMAT_VideoInfo2;
  // The gap is 112 - 88 = 24 bytes at offset 48, so the bitmap header and whatever follows it move
  // to offset 72. The aspect ratio can only be set afterwards, when its fields exist.
  wider.format.insert(wider.format.begin() + offsetof(VIDEOINFOHEADER, bmiHeader),
                      sizeof(VIDEOINFOHEADER2) - sizeof(VIDEOINFOHEADER), 0);
  SetAspectRatio(&wider, track);
  return wider;
}

}  // namespace

void VideoTrack::BuildMediaType() {
  std::vector<uint8_t> config;
  if (GetDecoderConfig(config)) media_types.push_back(Mpeg2VideoType(*this, config));

  // Also drops the types that were in the list before the call.
  if (display_width == 0 || display_height == 0) {
    media_types.clear();
    return;
  }
  // Collected apart, since adding to media_types inside the loop would invalidate its iterators.
  std::vector<MediaType> wider;
  for (MediaType& type : media_types) {
    // Set before the wider copy is made, which takes the time over.
    if (int64_t time = FrameTime(*this)) SetFrameTime(&type, time);
    if (type.format_type == FORMAT_MPEG2Video) SetAspectRatio(&type, *this);
    if (type.format_type == FORMAT_VideoInfo && type.Format<VIDEOINFOHEADER>()) {
      wider.push_back(WithAspectRatio(type, *this));
    }
  }
  media_types.insert(media_types.end(), wider.begin(), wider.end());
}

}  // namespace playcore
