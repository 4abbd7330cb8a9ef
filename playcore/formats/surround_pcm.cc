/*
 * Describes 16-bit PCM as a media type, in the plain format or in the extensible one, which is
 * built on top of the plain one and adds the speaker mask.
 */
#include "playcore/formats/surround_pcm.h"

#include <iterator>

namespace playcore {
namespace {

constexpr int kBytesPerSample = 2;

// The speakers of so many channels.
constexpr DWORD kSpeakers[] = {0, 0x4, 0x3, 0x7, 0x33, 0x37, 0x3F, 0, 0x63F};

}  // namespace

MediaType PlainPcmType(int channels, int rate) {
  MediaType type;
  type.major_type = MEDIATYPE_Audio;
  type.subtype = MEDIASUBTYPE_PCM;
  type.format_type = FORMAT_WaveFormatEx;
  // One sample for every channel: 6 channels take 12 bytes.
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
  // The fields of the plain format have to survive this call, as wBitsPerSample is read again
  // below.
  auto* wave = type.AllocateFormat<WAVEFORMATEXTENSIBLE>();
  wave->Format.wFormatTag = WAVE_FORMAT_EXTENSIBLE;
  // Only what comes after the WAVEFORMATEX counts: 40 - 18 = 22 bytes.
  wave->Format.cbSize = sizeof(WAVEFORMATEXTENSIBLE) - sizeof(WAVEFORMATEX);
  wave->wValidBitsPerSample = wave->Format.wBitsPerSample;
  // Seven channels find a 0 in the table, which names no speakers; nine or more are beyond it and
  // set no mask.
  if (channels < static_cast<int>(std::size(kSpeakers))) wave->dwChannelMask = kSpeakers[channels];
  wave->SubFormat = KSDATAFORMAT_SUBTYPE_PCM;
  return type;
}

}  // namespace playcore
