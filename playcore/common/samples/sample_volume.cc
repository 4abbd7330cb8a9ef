/*
 * Turns a percentage into an attenuation, the attenuation into a gain, and multiplies each sample
 * by it. Only negative attenuations get as far as the loops, so the gain is below 1 and no result
 * can leave its range.
 */
#include "playcore/common/samples/sample_volume.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>

#include "common/pcm_conversion.h"
#include "playcore/common/volume_conversion.h"

namespace playcore {
namespace {

template <class Sample, int kSilence = 0>
void Scale(uint8_t* at, int count, double gain) {
  for (; count > 0; --count, at += sizeof(Sample)) {
    Sample sample;
    // Copied through a local, so the samples need no alignment.
    std::memcpy(&sample, at, sizeof(sample));
    using Signed = decltype(sample - kSilence);
    // Scales the distance from silence: with a gain of 0.5 an 8-bit 1 is -127, then -63, then 65.
    // The inner cast cuts integers toward zero; for floats it is float and keeps the fraction.
    sample = static_cast<Sample>(static_cast<Signed>((sample - kSilence) * gain) + kSilence);
    std::memcpy(at, &sample, sizeof(sample));
  }
}

void ScalePcm24(uint8_t* at, int count, double gain) {
  for (; count > 0; --count, at += 3) {
    zenmo::WritePcm24Sample(static_cast<int>(zenmo::ReadPcm24Sample(at) * gain), at);
  }
}

}  // namespace

void ApplyAttenuation(void* samples, int count, int attenuation, int bits, bool is_float) {
  if (attenuation >= 0) return;
  // Hundredths of a decibel over 100, then over 20 for amplitudes: -2000 gives 0.1.
  const double gain = std::pow(10, attenuation / 2000.0);
  auto* at = static_cast<uint8_t*>(samples);
  switch (bits) {
    case 8: return Scale<uint8_t, 128>(at, count, gain);
    case 16: return Scale<int16_t>(at, count, gain);
    case 24: return ScalePcm24(at, count, gain);
    case 32: return is_float ? Scale<float>(at, count, gain) : Scale<int32_t>(at, count, gain);
  }
}

void ApplyVolumePercent(void* samples, int count, int percent, int bits) {
  // Clamped before the multiplication, which a huge percentage would overflow.
  const int attenuation = LinearToDirectShowVolume(std::clamp(percent, 0, 100) * 100);
  ApplyAttenuation(samples, count, attenuation, bits, false);
}

}  // namespace playcore
