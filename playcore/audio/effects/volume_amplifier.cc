/*
 * Scales samples of a supported width by a volume level, in place, through 32 bits. At level 100
 * the sound isn't touched.
 */
#include "playcore/audio/effects/volume_amplifier.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/pcm_conversion.h"

namespace playcore {

int VolumeAmplifier::Process(void* data, int* bytes, int sample_rate, int channels,
                             int bits_per_sample) {
  const int level = level_.load(std::memory_order_relaxed);
  if (level == 100 || !zenmo::IsSupportedSampleBits(bits_per_sample)) return 0;
  // Level 100 would give 9 / (10 - 1) = 1, level 50 gives 9 / 99 = 0.09, and 200 about 4.2. At 0
  // the power is infinite and the gain 0.
  const double gain = 9 / (std::pow(10, 100.0 / level) - 1);

  const int count = *bytes / (bits_per_sample / 8);
  int32_t* samples = samples_.Reserve(count);
  zenmo::ConvertPcmSamples(data, count, bits_per_sample, false, samples, 32, false);
  using Limits = std::numeric_limits<int32_t>;
  for (int i = 0; i < count; ++i) {
    samples[i] =
        static_cast<int32_t>(std::clamp<double>(samples[i] * gain, Limits::min(), Limits::max()));
  }
  zenmo::ConvertPcmSamples(samples, count, 32, false, data, bits_per_sample, false);
  return 0;
}

}  // namespace playcore
