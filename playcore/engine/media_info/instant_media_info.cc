/*
 * Tells the duration, format and data range of a stream without playing it. The built-in
 * containers are tried in turn, then the codec library; if none knows the stream, all are asked
 * once more without the strict rule for its start. The answers go straight to the caller's
 * pointers through MediaInfoTargets, except for the subtype, which is first turned into a codec
 * name.
 */
#include "playcore/engine/media_info/instant_media_info.h"

#include "platform/base/native_library.h"
#include "playcore/engine/media_info/codec_names.h"
#include "playcore/formats/dsd/super_cd_container.h"
#include "playcore/formats/mp3/mpeg123_container.h"
#include "playcore/formats/mp4/quick_time_container.h"
#include "playcore/formats/splitter/stream_splitter.h"
#include "playcore/formats/vorbis/vorbis_format.h"
#include "playcore/formats/wave/wave_container.h"
#include "playcore/include/codec_library.h"
#include "playcore/include/instant_media_info.h"

namespace playcore {
namespace {

// The order counts: the first container that opens the stream and lists its tracks describes it.
constexpr ContainerFactory* kContainers[] = {
    MakeContainer<MPEG123Container>,
    MakeContainer<WaveContainer>,
    MakeContainer<SuperCDContainer>,
    MakeContainer<QuickTimeContainer>,
};

// Callers may leave out what they don't want to know, so a null target is skipped. The cast
// narrows, for example, a size_t count to the target's type.
template <class T, class Value>
void Give(T* target, Value value) {
  if (target) *target = static_cast<T>(value);
}

// Null when the type is of another format, or too short for it.
template <class Format>
const Format* FormatOf(const MediaType& type, const GUID& format_type) {
  return type.format_type == format_type ? type.Format<Format>() : nullptr;
}

void GiveSoundFormat(const MediaType& type, const MediaInfoTargets& targets) {
  auto give = [&targets](auto rate, auto channels, auto bits) {
    Give(targets.sample_rate, rate);
    Give(targets.channels, channels);
    Give(targets.bits_per_sample, bits);
  };
  if (auto* wave = FormatOf<WAVEFORMATEX>(type, FORMAT_WaveFormatEx)) {
    // Compressed formats often have 0 here, which is reported as 16; a 24 stays 24.
    give(wave->nSamplesPerSec, wave->nChannels, wave->wBitsPerSample ? wave->wBitsPerSample : 16);
  } else if (auto* vorbis = FormatOf<VorbisFormat>(type, FORMAT_VorbisFormat)) {
    // This format brings no sample size, so 16 is given. A type that fits none of the three
    // branches leaves the targets as they were.
    give(vorbis->sample_rate, vorbis->channels, 16);
  } else if (auto* headers = FormatOf<VorbisHeadersFormat>(type, FORMAT_VorbisHeaders)) {
    give(headers->sample_rate, headers->channels, headers->bits_per_sample);
  }
}

void Describe(MediaContainer* container, const std::vector<scoped_refptr<Track>>& tracks,
              const MediaInfoTargets& targets) {
  Give(targets.duration, container->duration.load());
  Give(targets.track_count, tracks.size());
  Give(targets.data_offset, container->GetDataOffset());
  Give(targets.data_size, container->GetDataSize());
  if (tracks.empty()) return;

  Give(targets.bit_rate, container->bitRate);
  // Stands when the first track has no media type; the codec name is then empty.
  Give(targets.subtype, GUID_NULL);
  if (tracks[0]->media_types.empty()) return;
  const MediaType& type = tracks[0]->media_types[0];
  Give(targets.subtype, type.subtype);
  // The container's rate is that of all tracks together.
  auto* wave = FormatOf<WAVEFORMATEX>(type, FORMAT_WaveFormatEx);
  // From bytes to bits: 16,000 bytes a second give 128,000. With a single track the container's
  // own rate stays.
  if (tracks.size() > 1 && wave) Give(targets.bit_rate, wave->nAvgBytesPerSec * 8);
  GiveSoundFormat(type, targets);
}

// What the codec library beside the player core says; false without one.
bool AskCodecLibrary(ISourceStream* stream, bool strict, const MediaInfoTargets& targets) {
  // Loaded for this call alone and released on return, so nothing of the library may be kept.
  // Without the file or the function the query is null.
  const base::ScopedNativeLibrary library(base::OwnModuleFolder().Append(L"codecs.dll"));
  auto* query = library.Get<QueryMediaInfoFunction>("QueryMediaInfo");
  return query && query(stream, strict, targets.duration, targets.bit_rate, targets.subtype,
                        targets.track_count, targets.sample_rate, targets.channels,
                        targets.bits_per_sample, targets.data_offset, targets.data_size);
}

}  // namespace

bool ProbeMediaInfo(ISourceStream* stream, bool strict,
                    std::span<ContainerFactory* const> containers,
                    const MediaInfoTargets& targets) {
  for (ContainerFactory* make : containers) {
    // The container before this one may have read from the stream, so each starts at the beginning
    // again.
    stream->Seek(0);
    std::unique_ptr<MediaContainer> container = make(stream);
    // Set before Open, which reads the start of the stream.
    container->strictStart = strict;
    std::vector<scoped_refptr<Track>> tracks;
    // The refused container is destroyed here, before the next one gets the stream.
    if (!container->Open() || !container->GetTracks(tracks)) continue;
    Describe(container.get(), tracks, targets);
    return true;
  }
  return false;
}

}  // namespace playcore

ZENMO_EXPORT bool GetInstantMediaInfo(ISourceStream* stream, int64_t* duration, int* bit_rate,
                                      ICodecNameSink* codec_name, int* track_count,
                                      int* sample_rate, int* channels, int* bits_per_sample,
                                      int* data_offset, int* data_size) {
  using namespace playcore;
  if (!stream) return false;
  GUID subtype{};
  // Filled by position, in another order than the parameters above: the data offset and size come
  // before the sample rate.
  const MediaInfoTargets targets = {duration,  bit_rate,    &subtype, track_count,    data_offset,
                                    data_size, sample_rate, channels, bits_per_sample};
  // Keeps the exceptions of the containers from leaving the exported function; the caller just
  // gets false.
  try {
    const auto is_known = [&](bool strict) {
      return ProbeMediaInfo(stream, strict, kContainers, targets) ||
             AskCodecLibrary(stream, strict, targets);
    };
    // Everyone is asked strictly before anyone is asked leniently. Otherwise a lenient container
    // could claim a stream that a later one, or the library, would recognise properly.
    if (!is_known(true) && !is_known(false)) return false;
  } catch (const std::exception&) {
    return false;
  }
  // Called only on success, and with an empty name when the subtype isn't in the table.
  if (codec_name) codec_name->OnCodecName(GetCodecName(subtype));
  return true;
}
