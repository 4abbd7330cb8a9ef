// A track of pictures.
#pragma once

#include <string>

#include "playcore/formats/splitter/byte_buffer.h"
#include "playcore/formats/splitter/track.h"

namespace playcore {

class VideoTrack : public Track {
 public:
  using Track::Track;

  int32_t GetKind() const override { return kVideo; }
  // A track without a display size, or without a decoder configuration, offers
  // no media type.
  void BuildMediaType() override;
  // Appends what the decoder needs before the first picture.
  virtual bool GetDecoderConfig(std::vector<uint8_t>& config) = 0;

  void SetCodecId(const std::string& id) { codec_id = id; }
  void SetCodecPrivate(const void* data, int32_t length) { codec_private.Assign(data, length); }

  int32_t pixel_width = 0;
  int32_t pixel_height = 0;
  int32_t display_width = 0;  // the pair is the picture's aspect ratio
  int32_t display_height = 0;
  float frame_rate = 0;  // frames a second
  int32_t profile = 0;
  int32_t level = 0;
  int32_t flags = 0;
  std::string codec_id;
  ByteBuffer codec_private;
  std::string fourcc;
};

}  // namespace playcore
