// The media types of uncompressed sound.
#pragma once

#include "platform/graph/media_type.h"

// The speakers that so many channels mean where nothing else tells; 0 for a count
// without a custom. The channels come in the order of the mask's bits: left, right,
// centre, bass, back left, back right, side left, side right.
constexpr DWORD SpeakerMask(int channels) {
  constexpr DWORD kMasks[] = {0, 0x4, 0x3, 0x7, 0x33, 0x37, 0x3F, 0, 0x63F};
  return channels >= 0 && channels <= 8 ? kMasks[channels] : 0;
}

// With a plain WAVEFORMATEX. `tag` is WAVE_FORMAT_PCM or WAVE_FORMAT_IEEE_FLOAT.
MediaType PcmType(int rate, int bits, int channels, WORD tag = WAVE_FORMAT_PCM);

// The same sound with a WAVEFORMATEXTENSIBLE, which names its speakers.
MediaType WithSpeakers(MediaType plain, DWORD speakers);
