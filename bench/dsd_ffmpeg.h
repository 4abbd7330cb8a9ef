// FFmpeg's decoders of one-bit audio, to measure ours against. Both kinds of
// frame come out as float PCM at an eighth of the one-bit rate.
#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
}

#include <cstdint>
#include <cstring>
#include <span>

class FfmpegDsdDecoder {
 public:
  explicit FfmpegDsdDecoder(AVCodecID codec) {
    context_->sample_rate = 352800;
    context_->thread_count = 1;
    av_channel_layout_default(&context_->ch_layout, 2);
    avcodec_open2(context_, avcodec_find_decoder(codec), nullptr);
  }
  ~FfmpegDsdDecoder() {
    av_packet_free(&packet_);
    av_frame_free(&frame_);
    avcodec_free_context(&context_);
  }

  // Null when it refuses the frame. Valid until the next call.
  const AVFrame* Decode(std::span<const uint8_t> data) {
    av_new_packet(packet_, static_cast<int>(data.size()));
    std::memcpy(packet_->data, data.data(), data.size());
    const bool decoded =
        avcodec_send_packet(context_, packet_) == 0 && avcodec_receive_frame(context_, frame_) == 0;
    av_packet_unref(packet_);
    return decoded ? frame_ : nullptr;
  }

 private:
  AVCodecContext* context_ = avcodec_alloc_context3(nullptr);
  AVPacket* packet_ = av_packet_alloc();
  AVFrame* frame_ = av_frame_alloc();
};
