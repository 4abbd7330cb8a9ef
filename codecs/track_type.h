// How a track is described to a decoder: libavcodec's parameters as a media
// type, and back.
#pragma once

#include <optional>

#include "platform/ffmpeg/ffmpeg.h"
#include "platform/graph/media_type.h"

namespace codecs {

// The packets of our splitter, as libavformat reads them. The media times of a
// sample count PCM frames: how many to leave out at the beginning of what the
// packet decodes to, and at its end.
inline constexpr GUID kTrackSubtype = GUID::Parse("4C1F7A52-0D3E-4B5B-9A64-2F1D0E6B8C37");

// `bit_rate` is for display.
MediaType TypeOfTrack(const AVCodecParameters& codec, int bit_rate);
// As the player core's own splitters describe H.264. Nothing for other streams, and for
// one without a configuration record.
std::optional<MediaType> TypeOfVideo(const AVStream& stream);

// 0 for a codec that has none.
uint32_t WaveTagOf(AVCodecID codec);

// Also reads the wave formats in which other splitters describe their tracks. Null
// for what isn't compressed sound that libavcodec decodes.
ffmpeg::Parameters ReadTrackType(const MediaType& type);

}  // namespace codecs
