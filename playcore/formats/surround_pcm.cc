#include "playcore/formats/surround_pcm.h"

namespace playcore {
namespace {

constexpr int kBytesPerSample = 2;

DWORD SpeakersOf(int channels) {
  switch (channels) {
    case 1: return 0x4;
    case 2: return 0x3;
    case 3: return 0x7;
    case 4: return 0x33;
    case 5: return 0x37;
    case 6: return 0x3F;
    case 8: return 0x63F;
    default: return 0;
  }
}

}  // namespace

MediaType PlainPcmType(int channels, int rate) {
  MediaType type;
  type.major_type = MEDIATYPE_Audio;
  type.subtype = MEDIASUBTYPE_PCM;
  type.format_type = FORMAT_WaveFormatEx;
  type.sample_size = channels * kBytesPerSample;
  *type.AllocateFormat<WAVEFORMATEX>() = {
      .wFormatTag = WAVE_FORMAT_PCM,
      .nChannels = static_cast<WORD>(channels),
      .nSamplesPerSec = static_cast<DWORD>(rate),
      .nAvgBytesPerSec = static_cast<DWORD>(rate) * channels * kBytesPerSample,
      .nBlockAlign = static_cast<WORD>(channels * kBytesPerSample),
      .wBitsPerSample = kBytesPerSample * 8,
      .cbSize = 0};
  return type;
}

MediaType ExtensiblePcmType(int channels, int rate) {
  MediaType type = PlainPcmType(channels, rate);
  auto* wave = type.AllocateFormat<WAVEFORMATEXTENSIBLE>();
  wave->Format.wFormatTag = WAVE_FORMAT_EXTENSIBLE;
  wave->Format.cbSize = sizeof(WAVEFORMATEXTENSIBLE) - sizeof(WAVEFORMATEX);
  wave->wValidBitsPerSample = wave->Format.wBitsPerSample;
  wave->dwChannelMask = SpeakersOf(channels);
  wave->SubFormat = KSDATAFORMAT_SUBTYPE_PCM;
  return type;
}

}  // namespace playcore
