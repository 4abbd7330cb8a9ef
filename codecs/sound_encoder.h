// Turns PCM into the packets of one codec.
#pragma once

#include <functional>
#include <vector>

extern "C" {
#include <libavutil/audio_fifo.h>
}

#include "platform/ffmpeg/ffmpeg.h"
#include "platform/graph/format_blocks.h"

namespace codecs {

struct EncoderSettings {
  const char* codec = nullptr;  // as libavcodec names it
  int most_channels = 8;
  int64_t bit_rate = 128'000;  // bits per second
  int compression_level = FF_COMPRESSION_DEFAULT;
  double gain = 1;
};

// PCM of any rate and number of channels comes into the form that the codec takes:
// the same one if it can be, else the nearest.
class SoundEncoder {
 public:
  // False when the packet can't be stored.
  using StorePacket = std::function<bool(AVPacket*)>;

  // Interleaved integers of 8 to 32 bits. Null when there is no such encoder, or no
  // such PCM.
  static std::unique_ptr<SoundEncoder> Open(const EncoderSettings& settings,
                                            const WAVEFORMATEX& format, StorePacket store);

  const AVCodecContext& codec() const { return *codec_; }

  // Whole frames of all channels. Both are false when the codec or the store fails.
  bool Write(const void* pcm, int bytes);
  // Stores what was held back. Nothing follows.
  bool Finish();

 private:
  SoundEncoder(const WAVEFORMATEX& format, double gain, ffmpeg::Codec codec, StorePacket store);
  // A frame in the codec's form.
  ffmpeg::Frame MakeFrame() const;
  bool Convert(const AVFrame* input);
  bool EncodeWaiting(int frames);
  // Null for the end.
  bool Encode(const AVFrame* frame);

  const ffmpeg::Codec codec_;
  const StorePacket store_;
  const int input_bits_;
  const ffmpeg::Frame input_{av_frame_alloc()};
  const ffmpeg::Resampler resampler_{swr_alloc()};
  const std::unique_ptr<AVAudioFifo, decltype(&av_audio_fifo_free)> waiting_;
  const ffmpeg::Packet packet_{av_packet_alloc()};
  std::vector<int32_t> widened_;
  int64_t encoded_ = 0;  // PCM frames
};

}  // namespace codecs
