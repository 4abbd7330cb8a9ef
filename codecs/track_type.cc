/*
 * Packs libavcodec's parameters into media types and unpacks those of sound again. TypeOfTrack
 * writes a TrackFormat with the codec's extra data behind it, and ReadTrackType reads the same
 * layout, so the two must change together. ReadTrackType also accepts plain wave formats, whose
 * codec it looks up by the tag in the subtype. TypeOfVideo goes one way only and puts the H.264
 * parameter sets behind an MPEG2VIDEOINFO.
 */
#include "codecs/track_type.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "codecs/sound_decoder.h"
#include "codecs/speaker_layout.h"
#include "common/avc_record.h"
#include "platform/ffmpeg/extra_data.h"
#include "platform/graph/media_time.h"

namespace codecs {
namespace {

// A wave format, and behind it what such a format can't say. The codec's extra
// data follows.
struct TrackFormat {
  // Must stay first: whoever knows only WAVEFORMATEX reads the head of the block as one.
  WAVEFORMATEX wave;
  int32_t codec;
  uint32_t codec_tag;
  int32_t sample_format;
  int32_t coded_bits;
  int32_t raw_bits;
  uint32_t speakers;  // a channel mask, or 0
  // As the file tells it: some decoders go by it. That of the wave format may be measured.
  int64_t bit_rate;
};

constexpr GUID kAlac = SubtypeOfTag(0x6163);

// The configuration comes without the head that libavcodec expects.
bool SetAlacData(AVCodecParameters* codec, std::span<const BYTE> data) {
  // A size with the high byte first, a name and four zeros. These 12 bytes and the 24 of the
  // configuration make the 36 that the size tells.
  constexpr BYTE kHead[] = {0, 0, 0, 36, 'a', 'l', 'a', 'c', 0, 0, 0, 0};
  std::vector<BYTE> whole(std::begin(kHead), std::end(kHead));
  whole.insert(whole.end(), data.begin(), data.end());
  // Data of any other length is passed on as it came.
  return ffmpeg::SetExtraData(codec, data.size() == 24 ? whole : data);
}

const AVCodecTag* const* WaveTags() {
  // The lookups of libavformat walk this list up to the null.
  static const AVCodecTag* const tables[] = {avformat_get_riff_audio_tags(), nullptr};
  return tables;
}

AVCodecID CodecOfSubtype(const GUID& subtype) {
  if (subtype == kAlac) return AV_CODEC_ID_ALAC;
  // Data1 alone proves nothing: the rest of the GUID must also be what SubtypeOfTag makes of a
  // tag.
  if (subtype != SubtypeOfTag(subtype.Data1)) return AV_CODEC_ID_NONE;
  return av_codec_get_id(WaveTags(), subtype.Data1);
}

bool IsPcm(AVCodecID codec) {
  // The ids of PCM lie in one run before those of ADPCM. A-law and mu-law are in that run too, but
  // have to be decoded, so they don't count as PCM here.
  return codec >= AV_CODEC_ID_PCM_S16LE && codec < AV_CODEC_ID_ADPCM_IMA_QT &&
         codec != AV_CODEC_ID_PCM_ALAW && codec != AV_CODEC_ID_PCM_MULAW;
}

}  // namespace

std::optional<MediaType> TypeOfVideo(const AVStream& stream) {
  const AVCodecParameters& codec = *stream.codecpar;
  const std::span<const uint8_t> record(codec.extradata, codec.extradata_size);
  std::vector<uint8_t> sets;
  // The sets are read first because success means more than five bytes, which makes record[0] here
  // and record[1] to record[4] below valid to read.
  if (codec.codec_id != AV_CODEC_ID_H264 || !zenmo::AppendAvcParameterSets(record, &sets) ||
      record[0] != 1) {
    return std::nullopt;
  }
  constexpr uint32_t kTag = MKTAG('A', 'V', 'C', '1');
  MediaType type;
  type.major_type = MEDIATYPE_Video;
  type.subtype = SubtypeOfTag(kTag);
  type.format_type = FORMAT_MPEG2Video;
  type.sample_size = 512000;
  auto* info = type.AllocateFormat<MPEG2VIDEOINFO>();
  info->hdr.bmiHeader = {
      sizeof(BITMAPINFOHEADER), codec.width, codec.height, 1, 24, kTag, 0, 0, 0, 0, 0};
  info->cbSequenceHeader = static_cast<DWORD>(sets.size());
  info->dwProfile = record[1];
  info->dwLevel = record[3];
  // The low two bits hold the size of a unit's length field less one: 0xFF gives 3 + 1 = 4 bytes.
  info->dwFlags = (record[4] & 3) + 1;

  const auto is_known = [](AVRational ratio) { return ratio.num > 0 && ratio.den > 0; };
  const AVRational rate =
      is_known(stream.avg_frame_rate) ? stream.avg_frame_rate : stream.r_frame_rate;
  // The duration of a frame in units of 100 ns: 25/1 gives 400,000, and 30000/1001 gives 333,667
  // after rounding.
  if (is_known(rate)) info->hdr.AvgTimePerFrame = av_rescale(kUnitsPerSecond, rate.den, rate.num);
  AVRational aspect{codec.width, codec.height};
  // The shape of the pixels turns the coded size into the shape of the picture: 720x576 with
  // pixels of 16:15 becomes 4:3.
  if (is_known(stream.sample_aspect_ratio)) aspect = av_mul_q(aspect, stream.sample_aspect_ratio);
  info->hdr.dwPictAspectRatioX = aspect.num;
  info->hdr.dwPictAspectRatioY = aspect.den;

  // The sets have to begin at dwSequenceHeader itself, so the struct is cut there. The insertion
  // may move the block: `info` must not be used after it.
  type.format.resize(offsetof(MPEG2VIDEOINFO, dwSequenceHeader));
  type.format.insert(type.format.end(), sets.begin(), sets.end());
  return type;
}

uint32_t WaveTagOf(AVCodecID codec) { return av_codec_get_tag(WaveTags(), codec); }

MediaType TypeOfTrack(const AVCodecParameters& codec, int bit_rate) {
  MediaType type;
  type.major_type = MEDIATYPE_Audio;
  type.subtype = kTrackSubtype;
  type.format_type = FORMAT_WaveFormatEx;
  type.temporal_compression = true;
  type.sample_size = 64 * 1024;
  // Without a raw depth, the coded one stands in for it.
  const int raw_bits =
      codec.bits_per_raw_sample > 0 ? codec.bits_per_raw_sample : codec.bits_per_coded_sample;
  const int decoded_bits = DecodedBits(codec.codec_id, codec.format, raw_bits);
  auto* format = type.AllocateFormat<TrackFormat>();
  // cbSize covers the fields of TrackFormat behind the wave format, but not the extra data.
  // ReadTrackType takes that as whatever follows TrackFormat in the block.
  format->wave = {.wFormatTag = static_cast<WORD>(WaveTagOf(codec.codec_id)),
                  .nChannels = static_cast<WORD>(codec.ch_layout.nb_channels),
                  .nSamplesPerSec = static_cast<DWORD>(codec.sample_rate),
                  .nAvgBytesPerSec = static_cast<DWORD>(bit_rate / 8),
                  .nBlockAlign = static_cast<WORD>(codec.block_align),
                  .wBitsPerSample = static_cast<WORD>(decoded_bits),
                  .cbSize = sizeof(TrackFormat) - sizeof(WAVEFORMATEX)};
  format->codec = codec.codec_id;
  format->codec_tag = codec.codec_tag;
  format->sample_format = codec.format;
  format->coded_bits = codec.bits_per_coded_sample;
  format->raw_bits = codec.bits_per_raw_sample;
  format->speakers = SpeakersOf(codec.ch_layout);
  format->bit_rate = codec.bit_rate;
  // May move the block, so `format` has to be filled in completely before this.
  type.format.insert(type.format.end(), codec.extradata, codec.extradata + codec.extradata_size);
  return type;
}

ffmpeg::Parameters ReadTrackType(const MediaType& type) {
  const WAVEFORMATEX* wave = type.WaveFormat();
  ffmpeg::Parameters codec(avcodec_parameters_alloc());
  // The count of channels may be 0: some codecs tell it only in their extra data.
  if (!codec || type.major_type != MEDIATYPE_Audio || !wave || wave->nSamplesPerSec == 0 ||
      wave->nSamplesPerSec > INT32_MAX) {
    return nullptr;
  }
  codec->codec_type = AVMEDIA_TYPE_AUDIO;
  codec->sample_rate = static_cast<int>(wave->nSamplesPerSec);
  // Widened before the multiplication, which could overflow 32 bits. For our own subtype the
  // file's bit rate replaces this below.
  codec->bit_rate = int64_t{wave->nAvgBytesPerSec} * 8;
  codec->block_align = wave->nBlockAlign;
  codec->ch_layout = LayoutOf(wave->nChannels);

  const std::span<const BYTE> block = type.format;
  if (type.subtype == kTrackSubtype) {
    const auto* format = type.Format<TrackFormat>();
    // subspan below needs a block that holds at least a whole TrackFormat.
    if (!format) return nullptr;
    codec->codec_id = static_cast<AVCodecID>(format->codec);
    codec->codec_tag = format->codec_tag;
    codec->format = format->sample_format;
    codec->bits_per_coded_sample = format->coded_bits;
    codec->bits_per_raw_sample = format->raw_bits;
    // Replaces the layout guessed from the count alone, now that the speakers are known too.
    codec->ch_layout = LayoutOf(wave->nChannels, format->speakers);
    codec->bit_rate = format->bit_rate;
    return ffmpeg::SetExtraData(codec.get(), block.subspan(sizeof(TrackFormat))) ? std::move(codec)
                                                                                 : nullptr;
  }

  codec->codec_id = CodecOfSubtype(type.subtype);
  codec->codec_tag = type.subtype.Data1;
  codec->bits_per_coded_sample = wave->wBitsPerSample;
  if (codec->codec_id == AV_CODEC_ID_NONE || IsPcm(codec->codec_id)) return nullptr;
  const std::span<const BYTE> extra = block.subspan(sizeof(WAVEFORMATEX));
  const bool set = codec->codec_id == AV_CODEC_ID_ALAC ? SetAlacData(codec.get(), extra)
                                                       : ffmpeg::SetExtraData(codec.get(), extra);
  return set ? std::move(codec) : nullptr;
}

}  // namespace codecs
