// Decodes the packets of one track to interleaved PCM.
#pragma once

#include <optional>
#include <span>

#include "platform/ffmpeg/ffmpeg.h"

namespace codecs {

struct PcmFormat {
  int sample_rate = 0;
  int channels = 0;
  uint32_t speakers = 0;  // a channel mask
  int bits = 0;
  bool is_float = false;

  int frame_bytes() const { return channels * bits / 8; }
};

// The bits of a decoded sample: what a lossless codec has, in 16, 24 or 32 of them, and
// 16 of the others. `raw_bits` is 0 when it isn't known.
int DecodedBits(AVCodecID codec, int sample_format, int raw_bits);

// All of a track comes in one format, whatever changes in its middle.
class SoundDecoder {
 public:
  // Null when libavcodec can't decode it.
  static std::unique_ptr<SoundDecoder> Open(ffmpeg::Parameters track);

  const PcmFormat& format() const { return format_; }

  // Null after the last packet: Receive then gives what was held back. Bad packets
  // are passed over. Times are in units of 100 ns.
  void Send(const AVPacket* packet);

  struct Block {
    std::optional<int64_t> time;
    std::span<const uint8_t> pcm;  // until the next call
  };
  // Nothing until another packet comes.
  std::optional<Block> Receive();
  // What comes next doesn't belong to what came before.
  void Restart();

 private:
  SoundDecoder(ffmpeg::Parameters track, ffmpeg::Codec codec);
  // Empty when the decoded frame can't be converted.
  std::span<const uint8_t> Convert();

  const ffmpeg::Parameters track_;
  ffmpeg::Codec codec_;
  const PcmFormat format_;
  const ffmpeg::Resampler resampler_{swr_alloc()};
  const ffmpeg::Frame decoded_{av_frame_alloc()};
  const ffmpeg::Frame converted_{av_frame_alloc()};
};

}  // namespace codecs
