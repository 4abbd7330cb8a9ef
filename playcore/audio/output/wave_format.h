// How the outputs tell a device their format.
#pragma once

#include "platform/graph/pcm_type.h"
#include "platform/sound/pcm_format.h"

namespace playcore {

inline WAVEFORMATEX PlainWaveFormat(const sound::PcmFormat& format) {
  WAVEFORMATEX wave{};
  wave.wFormatTag = format.is_float ? WAVE_FORMAT_IEEE_FLOAT : WAVE_FORMAT_PCM;
  wave.nChannels = static_cast<WORD>(format.channels);
  wave.nSamplesPerSec = format.sample_rate;
  wave.nBlockAlign = static_cast<WORD>(format.frame_bytes());
  wave.nAvgBytesPerSec = wave.nSamplesPerSec * wave.nBlockAlign;
  wave.wBitsPerSample = static_cast<WORD>(format.bits);
  return wave;
}

inline WAVEFORMATEXTENSIBLE ExtensibleWaveFormat(const sound::PcmFormat& format) {
  WAVEFORMATEXTENSIBLE wave{};
  wave.Format = PlainWaveFormat(format);
  wave.SubFormat = SubtypeOfTag(wave.Format.wFormatTag);
  wave.Format.wFormatTag = WAVE_FORMAT_EXTENSIBLE;
  wave.Format.cbSize = sizeof(wave) - sizeof(wave.Format);
  wave.wValidBitsPerSample = wave.Format.wBitsPerSample;
  // Three channels, and more than six, are left to the device.
  if (format.channels != 3 && format.channels <= 6)
    wave.dwChannelMask = SpeakerMask(format.channels);
  return wave;
}

}  // namespace playcore
