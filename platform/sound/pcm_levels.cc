/*
 * Scales samples in place: the decibels become one factor for each side, the loop for the sample
 * type is picked once, and it takes the channels of each frame in turn.
 */
#include "platform/sound/pcm_levels.h"

#include <algorithm>
#include <cmath>

#include "platform/sound/sample_values.h"

namespace sound {
namespace {

// -602 gives 10 to the power of -0.301, about 0.5, and -2000 gives 0.1. From -10000 down it is
// true silence, not 0.00001.
double Factor(LONG hundredths_of_decibel) {
  return hundredths_of_decibel <= -10000 ? 0.0 : std::pow(10.0, hundredths_of_decibel / 2000.0);
}

template <class Sample>
void ScaleAll(void* data, int frames, int channels, double left, double right, double others) {
  auto* sample = static_cast<Sample*>(data);
  for (int frame = 0; frame < frames; ++frame) {
    for (int channel = 0; channel < channels; ++channel, ++sample) {
      const double factor = channel == 0 ? left : channel == 1 ? right : others;
      SetValue(ValueOf(*sample) * factor, sample);
    }
  }
}

}  // namespace

void ApplyLevels(const PcmFormat& format, LONG volume, LONG balance, void* data, int frames,
                 double gain) {
  // On a single channel a balance to the right would only make it quieter.
  if (format.channels < 2) balance = 0;
  if (volume >= 0 && balance == 0 && gain == 1) return;
  const double all = Factor(volume) * gain;
  // A balance of 602 gives the left -602, about half, and the right 0, which is a factor of 1.
  const double left = all * Factor(std::min(0, -balance));
  const double right = all * Factor(std::min(0, balance));
  auto scale = format.is_float     ? &ScaleAll<float>
               : format.bits == 8  ? &ScaleAll<BYTE>
               : format.bits == 16 ? &ScaleAll<int16_t>
               : format.bits == 24 ? &ScaleAll<Packed24>
                                   : &ScaleAll<int32_t>;
  scale(data, frames, format.channels, left, right, all);
}

}  // namespace sound
