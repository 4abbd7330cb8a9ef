/*
 * Runs each sample through a series of peaks, where each adds a scaled band-pass of its input to
 * that input, then fades between the result and the dry sound. Configure turns decibels into
 * coefficients, so that Process only filters and multiplies.
 */
#include "dsp/engine/bundle/equaliser_stage.h"

#include <algorithm>
#include <cmath>

#include "dsp/engine/bundle/saturate.h"

namespace dsp {
namespace {

// Full scale becomes 2^28, which leaves a factor of 8 in 32 bits: one band of 15 dB (5.6) fits,
// two at the same frequency saturate.
constexpr int kExtraBits = 13;

}  // namespace

void EqualiserStage::Configure(bool on, int rate_index, std::span<const EqBand> bands) {
  if (rate_index != rate_index_) std::fill_n(states_, max_bands_, State{});
  rate_index_ = rate_index;
  fade_.Switch(on, rate_index);
  if (!on) return;

  peak_count_ = static_cast<int>(bands.size());
  for (int i = 0; i < peak_count_; ++i) {
    const EqBand& band = bands[i];
    peaks_[i] = {};
    // The cleared peak has gain 0, which Process skips. At 44100 Hz this meets bands above 22050
    // Hz.
    if (band.frequency > kBundleRates[rate_index] / 2) continue;
    // 12 dB becomes 2.98 * 2048 = 6105, -12 dB becomes -1534.
    peaks_[i] = {DesignBandPass(rate_index, band.frequency, band.q, band.gain),
                 static_cast<int32_t>(std::lround(2048 * (std::pow(10, band.gain / 20.0) - 1)))};
  }
}

void EqualiserStage::Process(int16_t* samples, int frames, int16_t* scratch) {
  if (!active()) return;
  for (int i = 0; i < 2 * frames; ++i) {
    int32_t x = samples[i] << kExtraBits;
    for (int band = 0; band < peak_count_; ++band) {
      const Peak& peak = peaks_[band];
      if (peak.gain == 0) continue;
      int64_t y = peak.band.Process(states_[band].channels[i % 2], x);
      x = Saturate32(x + (peak.gain * y >> 11));
    }
    scratch[i] = Saturate16(x >> kExtraBits);
  }
  fade_.Mix(scratch, samples, frames);
}

int EqualiserHeadroom(std::span<const EqBand> bands, std::span<const HeadroomBand> headroom) {
  int result = 0;
  for (const HeadroomBand& range : headroom) {
    // Starting at 0 leaves cuts out. A band of 12 dB in a range with offset 3 asks for 9 dB.
    int strongest = 0;
    for (const EqBand& band : bands) {
      if (band.frequency < range.low || band.frequency > range.high) continue;
      strongest = std::max<int>(strongest, band.gain);
    }
    result = std::max(result, strongest - range.offset);
  }
  return result;
}

}  // namespace dsp
