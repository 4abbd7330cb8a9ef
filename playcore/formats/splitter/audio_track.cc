/*
 * Turns the fields and private data of a sound track into the media types it is offered with.
 * BuildMediaType starts from a wave format, takes the private bytes out of the track, and lets the
 * codec id choose the builder that gets both. For Vorbis the headers are first split out of the
 * private data, from either of two layouts. The bytes stay spans until they are copied in behind a
 * type's format structure.
 */
#include "playcore/formats/splitter/audio_track.h"

#include <array>
#include <cstring>
#include <numeric>
#include <optional>
#include <span>

#include "playcore/formats/splitter/xiph_size.h"
#include "playcore/formats/vorbis/vorbis_format.h"

namespace playcore {
namespace {

constexpr GUID kFlac = SubtypeOfTag(0xF1AC);
constexpr GUID kFlacFramed = GUID::Parse("1541C5C0-CDDF-477D-BC0A-86F8AE7F8354");

using Bytes = std::span<const uint8_t>;
using VorbisHeaders = std::array<Bytes, 3>;

// The size is read before TakeReadable uses the bytes up. The span owns nothing, so the track's
// buffer must stay untouched while it is in use.
Bytes TakePrivate(AudioTrack* track) {
  size_t size = track->codec_private.remaining();
  return {track->codec_private.TakeReadable(), size};
}

// Growing the format may move it, so a pointer from AllocateFormat must not be used after this;
// the callers fill their structure first.
void AppendToFormat(MediaType* type, Bytes bytes) {
  type->format.insert(type->format.end(), bytes.begin(), bytes.end());
}

MediaType BaseType(const AudioTrack& track) {
  MediaType type;
  type.major_type = MEDIATYPE_Audio;
  type.subtype = track.subtype != GUID_NULL ? track.subtype : SubtypeOfTag(track.format_tag);
  type.format_type = FORMAT_WaveFormatEx;
  type.sample_size = 256000;
  auto* wave = type.AllocateFormat<WAVEFORMATEX>();
  wave->wFormatTag = static_cast<WORD>(track.format_tag);
  wave->nChannels = static_cast<WORD>(track.channels);
  wave->nSamplesPerSec = track.sample_rate;
  wave->nAvgBytesPerSec = track.average_bytes_per_second;
  wave->nBlockAlign = static_cast<WORD>(track.block_align);
  wave->wBitsPerSample = static_cast<WORD>(track.bits_per_sample);
  return type;
}

// A count of sizes, the sizes in Xiph lacing, then the headers; the last one takes
// what the others leave.
std::optional<VorbisHeaders> ReadLacedHeaders(Bytes data) {
  // Two sizes are enough for three headers. With 2, 30, 255, 10 in front they are 30 and 265, as a
  // byte of 255 goes on into the next. At least 295 bytes must follow, and of 300 the third header
  // gets 5.
  if (data.empty() || data[0] != 2) return std::nullopt;
  data = data.subspan(1);
  const auto first = TakeXiphSize(&data);
  const auto second = TakeXiphSize(&data);
  if (!first || !second || *first + *second > data.size()) return std::nullopt;
  return VorbisHeaders{data.first(*first), data.subspan(*first, *second),
                       data.subspan(*first + *second)};
}

// Each header behind its length in two bytes, the low one first.
std::optional<VorbisHeaders> ReadCountedHeaders(Bytes data) {
  // Bytes 2C 01 mean 300. A header longer than what is left fails the whole read, an empty one
  // passes, and bytes behind the third are ignored.
  VorbisHeaders headers;
  for (Bytes& header : headers) {
    if (data.size() < 2) return std::nullopt;
    size_t size = data[0] | data[1] << 8;
    data = data.subspan(2);
    if (size > data.size()) return std::nullopt;
    header = data.first(size);
    data = data.subspan(size);
  }
  return headers;
}

MediaType VorbisHeadersType(const MediaType& base, const VorbisHeaders& headers, DWORD bit_rate) {
  const WAVEFORMATEX wave = *base.Format<WAVEFORMATEX>();
  MediaType type = base;
  type.subtype = MEDIASUBTYPE_VorbisHeaders;
  type.format_type = FORMAT_VorbisHeaders;
  auto* format = type.AllocateFormat<VorbisHeadersFormat>();
  *format = {wave.nChannels, wave.nSamplesPerSec, wave.wBitsPerSample, bit_rate, {}};
  // The headers follow each other with nothing in between, so a reader needs these sizes to split
  // them, in the same order as they are appended.
  for (int i = 0; i < 3; ++i) format->header_size[i] = static_cast<DWORD>(headers[i].size());
  for (Bytes header : headers) AppendToFormat(&type, header);
  return type;
}

MediaType PlainVorbisType(const MediaType& base, const VorbisFormat& format) {
  MediaType type = base;
  type.subtype = MEDIASUBTYPE_Vorbis;
  type.format_type = FORMAT_VorbisFormat;
  *type.AllocateFormat<VorbisFormat>() = format;
  return type;
}

std::vector<MediaType> LacedVorbisTypes(const MediaType& base, Bytes data) {
  const auto* wave = base.Format<WAVEFORMATEX>();
  std::vector<MediaType> types;
  // Headers that can't be read only cost this first type; the plain one goes out in either case.
  if (auto headers = ReadLacedHeaders(data)) types.push_back(VorbisHeadersType(base, *headers, 0));
  types.push_back(PlainVorbisType(base, {wave->nChannels, 0, wave->nSamplesPerSec, -1, -1, -1, 0}));
  return types;
}

std::vector<MediaType> OggVorbisTypes(const MediaType& base, Bytes data) {
  const auto* wave = base.Format<WAVEFORMATEX>();
  std::vector<MediaType> types;
  VorbisFormat plain{0, 0, 0, -1, 0, -1, 0};
  if (auto headers = ReadCountedHeaders(data)) {
    // From bytes to bits: 16,000 bytes a second become 128,000.
    DWORD bit_rate = wave->nAvgBytesPerSec * 8;
    types.push_back(VorbisHeadersType(base, *headers, bit_rate));
    plain.channels = wave->nChannels;
    plain.sample_rate = wave->nSamplesPerSec;
    plain.bit_rate = static_cast<LONG>(bit_rate);
  }
  types.push_back(PlainVorbisType(base, plain));
  return types;
}

std::vector<MediaType> FlacTypes(MediaType type, Bytes data) {
  type.Format<WAVEFORMATEX>()->cbSize = static_cast<WORD>(data.size());
  AppendToFormat(&type, data);
  type.subtype = kFlac;
  // Copied after the append, so both types carry the same private data and differ only in subtype.
  MediaType framed = type;
  framed.subtype = kFlacFramed;
  return {type, framed};
}

}  // namespace

void AudioTrack::BuildMediaType() {
  MediaType type = BaseType(*this);
  Bytes data = TakePrivate(this);
  std::vector<MediaType> types;
  if (codec_id == "A_VORBIS") {
    types = LacedVorbisTypes(type, data);
  } else if (codec_id == "A_VORBIS/OGG") {
    types = OggVorbisTypes(type, data);
  } else if (codec_id == "A_FLAC") {
    types = FlacTypes(type, data);
  } else {
    // The decoders of "Real" want the bytes, but not their count.
    if (codec_id != "Real") type.Format<WAVEFORMATEX>()->cbSize = static_cast<WORD>(data.size());
    AppendToFormat(&type, data);
    type.temporal_compression = true;
    types = {type};
  }
  media_types.insert(media_types.end(), types.begin(), types.end());
}

}  // namespace playcore
