// What kind of samples a wave format describes.
#pragma once

#include "platform/graph/media_type.h"

namespace playcore {

// WAVE_FORMAT_PCM or WAVE_FORMAT_IEEE_FLOAT, also when an extensible format says
// so in its sub-format; 0 for anything else. All bytes that cbSize announces
// have to be there.
inline WORD SampleTag(const WAVEFORMATEX& format) {
  GUID subtype = SubtypeOfTag(format.wFormatTag);
  if (format.wFormatTag == WAVE_FORMAT_EXTENSIBLE) {
    if (format.cbSize < sizeof(WAVEFORMATEXTENSIBLE) - sizeof(WAVEFORMATEX)) return 0;
    subtype = reinterpret_cast<const WAVEFORMATEXTENSIBLE&>(format).SubFormat;
  }
  if (subtype == MEDIASUBTYPE_PCM) return WAVE_FORMAT_PCM;
  return subtype == MEDIASUBTYPE_IEEE_FLOAT ? WAVE_FORMAT_IEEE_FLOAT : 0;
}

}  // namespace playcore
