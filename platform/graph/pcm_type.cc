/*
 * Builds the media types of uncompressed sound: one function fills a plain WAVEFORMATEX, the other
 * turns such a type into the extensible form with a speaker mask.
 */
#include "platform/graph/pcm_type.h"

MediaType PcmType(int rate, int bits, int channels, WORD tag) {
  // 16-bit stereo gives 2 * 16 / 8 = 4 bytes, and at 44100 Hz 176400 bytes a second.
  const int frame_bytes = channels * bits / 8;
  MediaType type;
  type.major_type = MEDIATYPE_Audio;
  type.subtype = SubtypeOfTag(tag);
  type.format_type = FORMAT_WaveFormatEx;
  type.sample_size = frame_bytes;
  *type.AllocateFormat<WAVEFORMATEX>() = {.wFormatTag = tag,
                                          .nChannels = static_cast<WORD>(channels),
                                          .nSamplesPerSec = static_cast<DWORD>(rate),
                                          .nAvgBytesPerSec = static_cast<DWORD>(rate) * frame_bytes,
                                          .nBlockAlign = static_cast<WORD>(frame_bytes),
                                          .wBitsPerSample = static_cast<WORD>(bits),
                                          .cbSize = 0};
  return type;
}

MediaType WithSpeakers(MediaType plain, DWORD speakers) {
  auto* wave = plain.AllocateFormat<WAVEFORMATEXTENSIBLE>();
  // Must come before the next line, which overwrites the tag that the subformat is made from.
  wave->SubFormat = SubtypeOfTag(wave->Format.wFormatTag);
  wave->Format.wFormatTag = WAVE_FORMAT_EXTENSIBLE;
  // The bytes beyond the plain structure: 40 - 18 = 22.
  wave->Format.cbSize = sizeof(WAVEFORMATEXTENSIBLE) - sizeof(WAVEFORMATEX);
  wave->wValidBitsPerSample = wave->Format.wBitsPerSample;
  wave->dwChannelMask = speakers;
  return plain;
}
