/*
 * Decodes one track's packets to interleaved PCM whose format is fixed at opening. The caller
 * sends a packet, then receives blocks until there are none. Each block points into the buffer of
 * converted_, so it must be used before the next Receive. A restart swaps in a fresh decoder and
 * empties the resampler, but the format stays.
 */
#include "codecs/sound_decoder.h"

#include "codecs/speaker_layout.h"
#include "platform/graph/media_time.h"

namespace codecs {
namespace {

// More than any song has, and little enough for buffers of a second.
constexpr int kHighestRate = 768'000;
constexpr int kMostChannels = 64;

// Planar formats count as their packed twins: FLTP is looked up as FLT.
bool IsFloat(int sample_format) {
  const AVSampleFormat packed =
      av_get_packed_sample_fmt(static_cast<AVSampleFormat>(sample_format));
  return packed == AV_SAMPLE_FMT_FLT || packed == AV_SAMPLE_FMT_DBL;
}

bool IsLossless(AVCodecID codec, int sample_format) {
  // This one can be either, and has no lossless floats.
  if (codec == AV_CODEC_ID_DTS && IsFloat(sample_format)) return false;
  const AVCodecDescriptor* descriptor = avcodec_descriptor_get(codec);
  return descriptor && (descriptor->props & AV_CODEC_PROP_LOSSLESS);
}

// Only lossless floats stay floats. AAC decodes to FLTP but is lossy, so it gets 16 bits and
// is_float false, and leaves as S16.
PcmFormat FormatOf(const AVCodecContext& codec) {
  return {
      .sample_rate = codec.sample_rate,
      .channels = codec.ch_layout.nb_channels,
      .speakers = SpeakersOf(LayoutOf(codec.ch_layout.nb_channels, SpeakersOf(codec.ch_layout))),
      .bits = DecodedBits(codec.codec_id, codec.sample_fmt, codec.bits_per_raw_sample),
      .is_float = IsFloat(codec.sample_fmt) && IsLossless(codec.codec_id, codec.sample_fmt)};
}

AVSampleFormat SampleFormatOf(const PcmFormat& format) {
  if (format.is_float) return AV_SAMPLE_FMT_FLT;
  // FFmpeg has no packed format of 24 bits: such samples come as S32, and Pack24 shortens them
  // afterwards.
  return format.bits == 16 ? AV_SAMPLE_FMT_S16 : AV_SAMPLE_FMT_S32;
}

void SetLayout(AVFrame* frame, const AVChannelLayout& layout) {
  av_channel_layout_copy(&frame->ch_layout, &layout);
#if FF_API_OLD_CHANNEL_LAYOUT
  // The resampler prefers the older field where it is set.
  AV_NOWARN_DEPRECATED(frame->channel_layout = 0;)
#endif
}

// Leaves the upper three bytes of each sample.
void Pack24(uint8_t* pcm, size_t samples) {
  // Works in place, going forwards, because it reads ahead of where it writes: for sample 1, bytes
  // 5, 6 and 7 move to 3, 4 and 5. The byte dropped is the lowest on a little-endian machine.
  for (size_t i = 0; i < samples; ++i) {
    for (int byte = 0; byte < 3; ++byte) pcm[3 * i + byte] = pcm[4 * i + 1 + byte];
  }
}

ffmpeg::Codec OpenCodec(const AVCodecParameters& track) {
  const AVCodec* decoder = avcodec_find_decoder(track.codec_id);
  ffmpeg::Codec codec(decoder ? avcodec_alloc_context3(decoder) : nullptr);
  if (!codec || avcodec_parameters_to_context(codec.get(), &track) < 0) return nullptr;
  // Packets carry times in units of 100 ns, and the frames' times come back in the same.
  codec->pkt_timebase = {1, kUnitsPerSecond};
  codec->thread_count = 1;
  if (avcodec_open2(codec.get(), decoder, nullptr) < 0) return nullptr;
  const int rate = codec->sample_rate, channels = codec->ch_layout.nb_channels;
  // Checked after opening, since a decoder may set the rate and the channels only then.
  const bool is_sane =
      rate > 0 && rate <= kHighestRate && channels > 0 && channels <= kMostChannels;
  return is_sane ? std::move(codec) : nullptr;
}

}  // namespace

int DecodedBits(AVCodecID codec, int sample_format, int raw_bits) {
  const int bytes = av_get_bytes_per_sample(static_cast<AVSampleFormat>(sample_format));
  if (!IsLossless(codec, sample_format) || bytes <= 2) return 16;
  // Lossless samples of four bytes with 20 or 24 raw bits give 24. With 32 raw bits, or 0 for
  // unknown, they give 32, so nothing is cut off.
  return !IsFloat(sample_format) && raw_bits > 0 && raw_bits <= 24 ? 24 : 32;
}

std::unique_ptr<SoundDecoder> SoundDecoder::Open(ffmpeg::Parameters track) {
  ffmpeg::Codec codec = track ? OpenCodec(*track) : nullptr;
  if (!codec) return nullptr;
  return std::unique_ptr<SoundDecoder>(new SoundDecoder(std::move(track), std::move(codec)));
}

// The format is read from codec_, because the parameter has been moved from by then.
SoundDecoder::SoundDecoder(ffmpeg::Parameters track, ffmpeg::Codec codec)
    : track_(std::move(track)), codec_(std::move(codec)), format_(FormatOf(*codec_)) {}

// The result isn't looked at, so Receive must have run empty before: a full decoder refuses the
// packet. Null tells the decoder that the end has come, and it gives out what it still holds.
void SoundDecoder::Send(const AVPacket* packet) { avcodec_send_packet(codec_.get(), packet); }

std::optional<SoundDecoder::Block> SoundDecoder::Receive() {
  for (;;) {
    const int result = avcodec_receive_frame(codec_.get(), decoded_.get());
    if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return std::nullopt;
    // A damaged frame is passed over, and the loop goes on to the next one or to EAGAIN.
    if (result < 0) continue;
    const std::span<const uint8_t> pcm = Convert();
    if (pcm.empty()) continue;
    const int64_t time = decoded_->pts;
    return Block{time == AV_NOPTS_VALUE ? std::nullopt : std::optional(time), pcm};
  }
}

std::span<const uint8_t> SoundDecoder::Convert() {
  AVFrame* out = converted_.get();
  const AVChannelLayout layout = LayoutOf(format_.channels, format_.speakers);
  // Some codecs name their speakers only with the sound. That is no reason to mix.
  if (decoded_->ch_layout.nb_channels == format_.channels) SetLayout(decoded_.get(), layout);
  auto convert = [&] {
    // Unref clears the fields as well as the buffer, so each try sets them anew and the resampler
    // allocates space to fit.
    av_frame_unref(out);
    out->format = SampleFormatOf(format_);
    out->sample_rate = format_.sample_rate;
    SetLayout(out, layout);
    return swr_convert_frame(resampler_.get(), out, decoded_.get());
  };
  if (convert() < 0) {
    // The track has changed its form.
    swr_close(resampler_.get());
    // The resampler refuses a frame unlike those it was set up for. Once closed, it sets itself up
    // from this one: if a track of 44,100 Hz turns to 48,000, the output is still 44,100.
    if (convert() < 0) return {};
  }
  // The 1 of type size_t makes the product wide before it can overflow an int.
  if (format_.bits == 24) Pack24(out->data[0], size_t{1} * out->nb_samples * format_.channels);
  return {out->data[0], size_t{1} * out->nb_samples * format_.frame_bytes()};
}

// Some decoders count what isn't to be heard from their opening on.
void SoundDecoder::Restart() {
  // If no new decoder opens, the old one stays in use. Closing the resampler drops samples held
  // from before the restart.
  if (ffmpeg::Codec fresh = OpenCodec(*track_)) codec_ = std::move(fresh);
  swr_close(resampler_.get());
}

}  // namespace codecs
