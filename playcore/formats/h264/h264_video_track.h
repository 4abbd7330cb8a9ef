// A track of H.264 pictures.
#pragma once

#include <span>

#include "playcore/formats/splitter/video_track.h"

namespace playcore {

class H264VideoTrack : public VideoTrack {
 public:
  explicit H264VideoTrack(int32_t stream_number);

  // The decoder configuration record, which Matroska and MP4 keep in the same
  // form. A track without one offers no media type.
  void SetRecord(std::span<const uint8_t> record);

  // The record's parameter sets, each behind its length in two bytes, the high one
  // first. False when one of them is cut off.
  bool GetDecoderConfig(std::vector<uint8_t>& config) override;
};

}  // namespace playcore
