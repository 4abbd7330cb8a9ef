// The elementary streams of a file: what a container found out about each, and
// the media types under which a splitter offers it.
//
// A container fills the fields, calls BuildMediaType once, and hands the track
// out. The thread that connects the splitter is the only one that uses it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/base/ref_counted.h"
#include "platform/graph/media_type.h"
#include "playcore/formats/byte_buffer.h"

class Track : public base::RefCounted<Track> {
 public:
  enum Kind { kVideo = 1, kAudio = 2 };

  explicit Track(int32_t stream_number) : stream_number(stream_number) {}

  virtual int32_t GetKind() const = 0;
  virtual void BuildMediaType() = 0;

  const int32_t stream_number;
  bool enabled = true;
  int64_t default_duration = 0;         // nanoseconds a frame
  std::vector<CMediaType> media_types;  // the preferred one first

 protected:
  friend class base::RefCounted<Track>;
  virtual ~Track() = default;
};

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
