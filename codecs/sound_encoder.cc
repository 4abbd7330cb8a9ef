/*
 * Turns interleaved integer PCM into codec packets in three stages: resampler, FIFO, codec. Open
 * settles the rate, sample format and channels that the codec gets. Write sends PCM through
 * Convert into the FIFO; EncodeWaiting takes it out in frames of the codec's size, and Encode
 * hands the packets to the store callback. Finish drains the stages in that same order, so it has
 * to come after the last Write.
 */
#include "codecs/sound_encoder.h"

extern "C" {
#include <libavutil/opt.h>
}

#include <algorithm>

#include "codecs/speaker_layout.h"

namespace codecs {
namespace {

// The same rate, else the next higher one, else the highest.
int NearestRate(const AVCodec& encoder, int wanted) {
  // An encoder without a list keeps the wanted rate; a list ends with 0. With 48000, 24000 and
  // 16000 listed, 44100 gives 48000, and so does 96000, as the highest.
  if (!encoder.supported_samplerates) return wanted;
  int above = INT_MAX, highest = 0;
  for (const int* rate = encoder.supported_samplerates; *rate; ++rate) {
    if (*rate >= wanted) above = std::min(above, *rate);
    highest = std::max(highest, *rate);
  }
  return above == INT_MAX ? highest : above;
}

// Tries the integer format that fits the input's width, then planar float, and else takes the
// encoder's first. An encoder with only planar float gets that for every width.
AVSampleFormat SampleFormatFor(const AVCodec& encoder, int bits) {
  // Only a lossless one asks for the width of its input.
  const AVSampleFormat wanted[] = {bits <= 16 ? AV_SAMPLE_FMT_S16 : AV_SAMPLE_FMT_S32,
                                   AV_SAMPLE_FMT_FLTP};
  for (AVSampleFormat format : wanted) {
    for (const AVSampleFormat* own = encoder.sample_fmts; *own != AV_SAMPLE_FMT_NONE; ++own) {
      if (*own == format) return format;
    }
  }
  return encoder.sample_fmts[0];
}

// 24 bits count as S32 because Write widens them first.
AVSampleFormat InputFormat(int bits) {
  if (bits == 8) return AV_SAMPLE_FMT_U8;
  return bits == 16 ? AV_SAMPLE_FMT_S16 : AV_SAMPLE_FMT_S32;
}

bool IsUsable(const WAVEFORMATEX& format) {
  const int bits = format.wBitsPerSample;
  return (bits == 8 || bits == 16 || bits == 24 || bits == 32) && format.nChannels > 0 &&
         format.nSamplesPerSec > 0 && format.nSamplesPerSec <= INT32_MAX;
}

}  // namespace

std::unique_ptr<SoundEncoder> SoundEncoder::Open(const EncoderSettings& settings,
                                                 const WAVEFORMATEX& format, StorePacket store) {
  const AVCodec* encoder = avcodec_find_encoder_by_name(settings.codec);
  ffmpeg::Codec codec(encoder ? avcodec_alloc_context3(encoder) : nullptr);
  if (!codec || !IsUsable(format)) return nullptr;
  const int bits = format.wBitsPerSample;
  codec->sample_rate = NearestRate(*encoder, static_cast<int>(format.nSamplesPerSec));
  codec->sample_fmt = SampleFormatFor(*encoder, bits);
  codec->ch_layout = LayoutOf(std::min<int>(format.nChannels, settings.most_channels));
  codec->time_base = {1, codec->sample_rate};
  codec->bit_rate = settings.bit_rate;
  codec->compression_level = settings.compression_level;
  // Input of 24 and of 32 bits both count as 24 significant bits.
  codec->bits_per_raw_sample = bits <= 16 ? 16 : 24;
  // Puts the codec's headers into extradata, where a container looks for them, instead of into the
  // packets.
  codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
  codec->thread_count = 1;
  if (avcodec_open2(codec.get(), encoder, nullptr) < 0) return nullptr;
  return std::unique_ptr<SoundEncoder>(
      new SoundEncoder(format, settings.gain, std::move(codec), std::move(store)));
}

SoundEncoder::SoundEncoder(const WAVEFORMATEX& format, double gain, ffmpeg::Codec codec,
                           StorePacket store)
    : codec_(std::move(codec)),
      store_(std::move(store)),
      input_bits_(format.wBitsPerSample),
      waiting_(av_audio_fifo_alloc(codec_->sample_fmt, codec_->ch_layout.nb_channels, 1),
               &av_audio_fifo_free) {
  input_->format = InputFormat(input_bits_);
  input_->sample_rate = static_cast<int>(format.nSamplesPerSec);
  input_->ch_layout = LayoutOf(format.nChannels);
  // These options must be set before the first swr_convert_frame, which initializes the resampler.
  av_opt_set_double(resampler_.get(), "rematrix_volume", gain, 0);
  // A downmix leaves room for all channels at once; for floats it wouldn't by itself.
  av_opt_set_double(resampler_.get(), "rematrix_maxval", 1, 0);
}

bool SoundEncoder::Write(const void* pcm, int bytes) {
  const int samples = bytes / (input_bits_ / 8);
  const auto* data = static_cast<const uint8_t*>(pcm);
  // The shift moves the sign bit to the top of the 32 bits: FF FF FF, which is -1, becomes
  // 0xFFFFFF00, the same level at the greater width.
  if (input_bits_ == 24) {
    widened_.resize(samples);
    for (int i = 0; i < samples; ++i)
      widened_[i] = static_cast<int32_t>(AV_RL24(data + 3 * i) << 8);
    data = reinterpret_cast<const uint8_t*>(widened_.data());
  }
  input_->data[0] = const_cast<uint8_t*>(data);  // which is only read
  input_->nb_samples = samples / input_->ch_layout.nb_channels;
  if (!Convert(input_.get())) return false;
  while (av_audio_fifo_size(waiting_.get()) >= codec_->frame_size) {
    if (!EncodeWaiting(codec_->frame_size)) return false;
  }
  return true;
}

bool SoundEncoder::Finish() {
  if (!Convert(nullptr)) return false;
  // Only the last frame may be short: 2500 waiting with a frame size of 1024 go out as 1024, 1024
  // and 452.
  while (const int left = av_audio_fifo_size(waiting_.get())) {
    if (!EncodeWaiting(std::min(left, codec_->frame_size))) return false;
  }
  return Encode(nullptr);
}

ffmpeg::Frame SoundEncoder::MakeFrame() const {
  ffmpeg::Frame frame(av_frame_alloc());
  frame->format = codec_->sample_fmt;
  frame->sample_rate = codec_->sample_rate;
  av_channel_layout_copy(&frame->ch_layout, &codec_->ch_layout);
  return frame;
}

bool SoundEncoder::Convert(const AVFrame* input) {
  const ffmpeg::Frame converted = MakeFrame();
  // The output frame has no buffers yet, so this call allocates them. A null input drains what the
  // resampler holds back.
  if (swr_convert_frame(resampler_.get(), converted.get(), input) < 0) return false;
  return av_audio_fifo_write(waiting_.get(), reinterpret_cast<void**>(converted->extended_data),
                             converted->nb_samples) == converted->nb_samples;
}

bool SoundEncoder::EncodeWaiting(int frames) {
  const ffmpeg::Frame frame = MakeFrame();
  frame->nb_samples = frames;
  if (av_frame_get_buffer(frame.get(), 0) < 0) return false;
  av_audio_fifo_read(waiting_.get(), reinterpret_cast<void**>(frame->extended_data), frames);
  // The time base is one PCM frame, so the count of frames already sent is the time.
  frame->pts = encoded_;
  encoded_ += frames;
  return Encode(frame.get());
}

bool SoundEncoder::Encode(const AVFrame* frame) {
  if (avcodec_send_frame(codec_.get(), frame) < 0) return false;
  int result;
  // One frame may give no packet or several. EAGAIN asks for more input and EOF follows the null
  // frame; other errors are failures.
  while ((result = avcodec_receive_packet(codec_.get(), packet_.get())) == 0) {
    const bool stored = store_(packet_.get());
    // The packet is used again, so the callback must copy or reference its data before it returns.
    av_packet_unref(packet_.get());
    if (!stored) return false;
  }
  return result == AVERROR(EAGAIN) || result == AVERROR_EOF;
}

}  // namespace codecs
