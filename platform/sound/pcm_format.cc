/*
 * Reduces a wave format header to a PcmFormat: the tag becomes integer or float, a channel mask is
 * kept only where it says something new, and whatever fails the checks on sample size, channels
 * and rate gives none.
 */
#include "platform/sound/pcm_format.h"

#include <bit>

#include "platform/graph/media_type.h"

namespace sound {

std::optional<PcmFormat> PcmFormat::From(const WAVEFORMATEX* wave) {
  if (!wave) return std::nullopt;
  WORD tag = wave->wFormatTag;
  DWORD speakers = 0;
  if (tag == WAVE_FORMAT_EXTENSIBLE) {
    // cbSize counts the bytes behind the WAVEFORMATEX; with fewer than these, SubFormat and
    // dwChannelMask would be read past the end.
    if (wave->cbSize < sizeof(WAVEFORMATEXTENSIBLE) - sizeof(WAVEFORMATEX)) return std::nullopt;
    const auto* extensible = reinterpret_cast<const WAVEFORMATEXTENSIBLE*>(wave);
    const GUID sub_format = extensible->SubFormat;
    // Another sub-format leaves the extensible tag, which is neither integer nor float below and
    // so is turned down.
    if (sub_format == KSDATAFORMAT_SUBTYPE_PCM) tag = WAVE_FORMAT_PCM;
    if (sub_format == KSDATAFORMAT_SUBTYPE_IEEE_FLOAT) tag = WAVE_FORMAT_IEEE_FLOAT;
    speakers = extensible->dwChannelMask;
  }
  // A mask for another count tells nothing, and one or two channels need none.
  const bool is_usual = wave->nChannels <= 2 || speakers == SpeakerMask(wave->nChannels);
  // Zero stands for the usual speakers, so that both ways to write them compare equal.
  if (is_usual || std::popcount(speakers) != wave->nChannels) speakers = 0;
  const int bits = wave->wBitsPerSample;
  const bool integer =
      tag == WAVE_FORMAT_PCM && (bits == 8 || bits == 16 || bits == 24 || bits == 32);
  const bool floating = tag == WAVE_FORMAT_IEEE_FLOAT && bits == 32;
  // 384 kHz and 32 channels are more than any device offers.
  if ((!integer && !floating) || wave->nChannels == 0 || wave->nChannels > 32 ||
      wave->nSamplesPerSec == 0 || wave->nSamplesPerSec > 384'000) {
    return std::nullopt;
  }
  return PcmFormat{static_cast<int>(wave->nSamplesPerSec), wave->nChannels, bits, floating,
                   speakers};
}

}  // namespace sound
