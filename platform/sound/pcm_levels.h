// Makes samples quieter.
#pragma once

#include "platform/sound/pcm_format.h"

namespace sound {

// Volume and balance as IBasicAudio has them. Samples at full level stay as they
// are, bit for bit. The balance takes from the first channel (right of the
// middle) or from the second (left of it). `gain`, from 0 to 1, is a further factor.
void ApplyLevels(const PcmFormat& format, LONG volume, LONG balance, void* data, int frames,
                 double gain = 1);

}  // namespace sound
