/*
 * Runs stereo sound of any supported width through the band filters and a limiter for each
 * channel, in place. Samples are widened to 32 bits, shifted down to the bank's fixed point,
 * filtered, limited, rounded and converted back. Sound that isn't stereo returns before any of
 * this.
 */
#include "playcore/audio/effects/equalizer.h"

#include <algorithm>
#include <cmath>

#include "common/pcm_conversion.h"
#include "platform/win32/types.h"
#include "playcore/audio/effects/fixed_point.h"

namespace playcore {

// Full scale is 1 in the bank's format, five bits below that of 32-bit samples.
constexpr int kShift = 31 - fixed_point::kFractionBits;

void Equalizer::SetBand(int band, float gain_db) {
  // A NaN would pass through the clamp.
  if (std::isnan(gain_db)) return;
  // Decibels become a linear factor: 20 dB gives 10, and the limit of 24 dB about 15.85.
  bank_.SetGain(std::clamp(band, 0, EqualizerBank::kBands - 1),
                std::pow(10, std::clamp(gain_db, -24.0f, 24.0f) / 20.0));
}

int Equalizer::Process(void* data, int* bytes, int sample_rate, int channels, int bits_per_sample) {
  if (!data || !bytes) return E_POINTER;
  if (channels != 2) return 0;
  if (sample_rate <= 0 || bits_per_sample < 8 || *bytes <= 0) return E_INVALIDARG;
  if (!zenmo::IsSupportedSampleBits(bits_per_sample)) return E_FAIL;

  const int frames = *bytes / (bits_per_sample / 8) / 2;
  int32_t* samples = samples_.Reserve(2 * frames);
  zenmo::ConvertPcmSamples(data, 2 * frames, bits_per_sample, false, samples, 32, false);
  for (int i = 0; i < 2 * frames; ++i) samples[i] >>= kShift;

  bank_.SetRate(sample_rate);
  bank_.Process(samples, frames);

  // Rounds to the sample's width; what is left then converts without a rest.
  const int dropped_bits = std::max(32 - bits_per_sample - kShift, 0);
  // For 16 bits, 32 - 16 - 5 = 11 bits go and half is 1024; for 32 bits none go and half is 0.
  const int32_t half = (1 << dropped_bits) / 2;
  for (int i = 0; i < 2 * frames; ++i) {
    const int32_t sample = limiters_[i % 2].Process(samples[i]) + half;
    // Rounding up can pass full scale, which would wrap to the lowest sample: 2^26 - 1 + 1024 is
    // cut back and becomes 32767.
    const int32_t clipped = std::clamp(sample, -fixed_point::kOne, fixed_point::kOne - 1);
    samples[i] = (clipped >> dropped_bits) * (1 << (dropped_bits + kShift));
  }
  zenmo::ConvertPcmSamples(samples, 2 * frames, 32, false, data, bits_per_sample, false);
  return 1;
}

void Equalizer::Reset() {
  for (FixedPeakLimiter& limiter : limiters_) limiter.Reset();
}

}  // namespace playcore
