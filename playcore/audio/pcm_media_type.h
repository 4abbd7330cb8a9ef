// What a media type says of its samples.
#pragma once

#include "playcore/common/sample_tag.h"
#include "playcore/common/samples/pcm_format.h"

namespace playcore {

// All 0 without a wave format.
inline PcmFormat PcmFormatOf(const MediaType& type) {
  const WAVEFORMATEX* wave = type.WaveFormat();
  if (!wave) return {};
  return {.sample_rate = static_cast<int>(wave->nSamplesPerSec),
          .bytes_per_sample = wave->wBitsPerSample / 8,
          .channels = wave->nChannels,
          .is_float = SampleTag(*wave) == WAVE_FORMAT_IEEE_FLOAT};
}

// Integer samples in a wave format, plain or extensible.
inline bool IsIntegerPcm(const MediaType& type) {
  const WAVEFORMATEX* wave = type.WaveFormat();
  return type.major_type == MEDIATYPE_Audio && wave && SampleTag(*wave) == WAVE_FORMAT_PCM;
}

inline bool IsPcmOrFloat(const GUID& subtype) {
  return subtype == MEDIASUBTYPE_PCM || subtype == MEDIASUBTYPE_IEEE_FLOAT;
}

// Sound whose subtype says integers or floats, with a whole wave format.
inline bool IsSampledAudio(const MediaType& type) {
  return type.major_type == MEDIATYPE_Audio && IsPcmOrFloat(type.subtype) && type.WaveFormat();
}

}  // namespace playcore
