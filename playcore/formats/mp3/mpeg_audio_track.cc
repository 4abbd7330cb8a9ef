#include "playcore/formats/mp3/mpeg_audio_track.h"

namespace playcore {
namespace {

#pragma pack(push, 1)
// Has to match the bytes behind WAVEFORMATEX: 2 + 4 + 4 * 2 + 8 = 22. Without the packing,
// bit_rate would move to offset 4 and the size would be 24.
struct Mpeg1WaveExtension {
  uint16_t layer;
  uint32_t bit_rate;
  uint16_t mode;
  uint16_t mode_extension;
  uint16_t emphasis;
  uint16_t flags;
  uint32_t pts[2];
};
#pragma pack(pop)
static_assert(sizeof(Mpeg1WaveExtension) == sizeof(MPEG1WAVEFORMAT) - sizeof(WAVEFORMATEX));

// Layer, mode and mode extension become single bits, so Layer II gives 2 and mono, mode 3, gives
// 8. Emphasis is counted from 1.
Mpeg1WaveExtension ExtensionOf(const MpegAudioHeader& header) {
  const int flags = header.private_bit() << 0 | header.copyright() << 1 | header.original() << 2 |
                    !header.has_crc() << 3 | (header.version() == MpegAudioHeader::kMpeg1) << 4;
  return {.layer = static_cast<uint16_t>(1 << (header.layer() - 1)),
          .bit_rate = static_cast<uint32_t>(header.BitRateKbps() * 1000),
          .mode = static_cast<uint16_t>(1 << header.channel_mode()),
          .mode_extension = static_cast<uint16_t>(1 << header.mode_extension()),
          .emphasis = static_cast<uint16_t>(header.emphasis() + 1),
          .flags = static_cast<uint16_t>(flags),
          .pts = {}};
}

}  // namespace

void DescribeMpegAudio(const MpegAudioHeader& header, AudioTrack* track) {
  track->SetCodecId("A_MPEG/L" + std::to_string(header.layer()));
  track->channels = header.Channels();
  track->sample_rate = header.SampleRate();
  track->bits_per_sample = 16;
  track->block_align = header.FrameBytes();
  track->average_bytes_per_second = header.BitRateKbps() * 1000 / 8;
  track->format_tag = 0x55;
  if (header.layer() != 3) {
    const Mpeg1WaveExtension extension = ExtensionOf(header);
    track->format_tag = 0x50;
    track->SetCodecPrivate(&extension, sizeof(extension));
  }
}

}  // namespace playcore
