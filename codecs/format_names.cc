/*
 * Derives a short upper-case name and a subtype GUID from a track's codec and its container. The
 * name starts from the codec and turns to the container for PCM. The subtype goes the other way:
 * the container's table comes first, then the codec's, then the wave tag.
 */
#include "codecs/format_names.h"

#include <algorithm>
#include <cctype>
#include <string_view>

#include "codecs/track_type.h"

namespace codecs {
namespace {

constexpr struct {
  std::string_view container;
  GUID subtype;
} kContainers[] = {
    {"aiff", GUID::Parse("05B7F8B7-7588-4984-9B57-E9E826E56532")},
    {"rm", GUID::Parse("57428EC6-C2B2-44A2-AA9C-28F0B6A5C48E")},
};

// Where it isn't that of the wave tag.
constexpr struct {
  AVCodecID codec;
  GUID subtype;
} kCodecs[] = {
    {AV_CODEC_ID_AC3, GUID::Parse("E06D80E4-DB46-11CF-B4D1-00805F6CBBEA")},
    {AV_CODEC_ID_APE, GUID::Parse("2AD55C5E-9404-48A5-A61F-72F437652FEF")},
    {AV_CODEC_ID_DTS, GUID::Parse("E06D8033-DB46-11CF-B4D1-00805F6CBBEA")},
    {AV_CODEC_ID_MUSEPACK7, GUID::Parse("64AF4FD0-A77F-493C-AE69-921FDB7B1BD1")},
    {AV_CODEC_ID_MUSEPACK8, GUID::Parse("64AF4FD0-A77F-493C-AE69-921FDB7B1BD1")},
    {AV_CODEC_ID_VORBIS, GUID::Parse("8D2FD10B-5841-4A6B-8905-588FEC1ADED9")},
};

}  // namespace

std::string FormatNameOf(const MediaFile& file, int track) {
  std::string name = avcodec_get_name(file.track(track).codec_id);
  // PCM says less than the file that it is in.
  if (name.starts_with("pcm_")) name = file.container();
  // Versions and variants share one name: wmav2 and wmapro both become wma.
  if (name.starts_with("wma")) name = "wma";
  if (name.starts_with("musepack")) name = "mpc";
  // A container can have a list of names, of which the first is kept: "matroska,webm" gives
  // "matroska".
  name = name.substr(0, name.find_first_of(",_"));
  // The argument is unsigned because toupper is undefined for negative values other than EOF.
  std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::toupper(c); });
  return name;
}

GUID SubtypeOf(const MediaFile& file, int track) {
  // Goes first, so that the sound in these containers gets their subtype whatever its codec is.
  for (const auto& row : kContainers) {
    if (row.container == file.container()) return row.subtype;
  }
  const AVCodecID codec = file.track(track).codec_id;
  for (const auto& row : kCodecs) {
    if (row.codec == codec) return row.subtype;
  }
  const uint32_t tag = WaveTagOf(codec);
  // A tag of 0 stands for none, and the caller then gets GUID_NULL.
  return tag ? SubtypeOfTag(tag) : GUID_NULL;
}

}  // namespace codecs
