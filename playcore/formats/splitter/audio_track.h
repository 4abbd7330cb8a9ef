// A track of sound, and the media types of its codec.
#pragma once

#include <string>

#include "playcore/formats/splitter/byte_buffer.h"
#include "playcore/formats/splitter/track.h"

namespace playcore {

class AudioTrack : public Track {
 public:
  using Track::Track;

  int32_t GetKind() const override { return kAudio; }
  // Uses the codec's private data up. The codec ids "A_VORBIS", "A_VORBIS/OGG",
  // "A_FLAC" and "Real" have layouts of their own.
  void BuildMediaType() override;

  void SetCodecId(const std::string& id) { codec_id = id; }
  void SetCodecPrivate(const void* data, int32_t length) { codec_private.Assign(data, length); }

  int32_t sample_rate = 0;  // Hz
  int32_t channels = 0;
  int32_t bits_per_sample = 0;
  int32_t average_bytes_per_second = 0;
  int32_t block_align = 1;
  std::string codec_id;
  GUID subtype = GUID_NULL;  // follows from the format tag unless set
  int32_t format_tag = 0;
  ByteBuffer codec_private;
};

}  // namespace playcore
