// Decodes H.264 with libavcodec.
#pragma once

#include <optional>
#include <span>

#include "platform/ffmpeg/ffmpeg.h"
#include "platform/graph/media_time.h"
#include "platform/graph/media_type.h"

namespace playcore {

// The codec tag of a subtype that means H.264; nothing for others.
std::optional<uint32_t> H264CodecTag(const GUID& subtype);

// One thread at a time. Pictures come in the order of their times, and later than their
// packets; what is damaged gives none, and ends nothing.
class H264Decoder {
 public:
  // Null for another subtype, a type without a bitmap header, or one that libavcodec refuses.
  static std::unique_ptr<H264Decoder> Open(const MediaType& type);

  // Once TakePicture has none left. The time comes back with the packet's picture.
  void Send(std::span<const uint8_t> packet, REFERENCE_TIME start);
  // Lets the pictures out that are held back. Only Reset may follow those.
  void SendEnd();
  // Null when there is none. Its pts is its start.
  ffmpeg::Frame TakePicture();
  // Forgets all packets.
  void Reset() { avcodec_flush_buffers(context_.get()); }

 private:
  explicit H264Decoder(ffmpeg::Codec context) : context_(std::move(context)) {}

  const ffmpeg::Codec context_;
};

}  // namespace playcore
