// How the outputs tell a device their format.
#pragma once

#include "platform/graph/pcm_type.h"
#include "platform/sound/pcm_format.h"

namespace playcore {

inline MediaType MediaTypeOf(const sound::PcmFormat& format) {
  return PcmType(format.sample_rate, format.bits, format.channels,
                 format.is_float ? WAVE_FORMAT_IEEE_FLOAT : WAVE_FORMAT_PCM);
}

inline WAVEFORMATEX PlainWaveFormat(const sound::PcmFormat& format) {
  return *MediaTypeOf(format).Format<WAVEFORMATEX>();
}

inline WAVEFORMATEXTENSIBLE ExtensibleWaveFormat(const sound::PcmFormat& format) {
  // Three channels, and more than six, are left to the device.
  const bool names_speakers = format.channels != 3 && format.channels <= 6;
  return *WithSpeakers(MediaTypeOf(format), names_speakers ? SpeakerMask(format.channels) : 0)
              .Format<WAVEFORMATEXTENSIBLE>();
}

}  // namespace playcore
