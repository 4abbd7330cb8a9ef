/*
 * Adds to each sample what ten band-passes make of it, in two passes, after the preamplification.
 * A gain in dB becomes a factor for the band's output, negative when the band is lowered. The
 * filters' history lasts from call to call and is cleared when the settings are flat or the rate
 * changes.
 */
#include "dsp/engine/filters/graphic_equalizer10.h"

#include <algorithm>
#include <cmath>

#include "dsp/engine/filters/biquad_filter.h"

namespace dsp {
namespace {

// What a band adds to the signal for a gain in dB: next to nothing for 0.
float BandFactor(float gain) {
  // For 0 dB about 4e-11 remains, for 12 dB it gives 0.408 and for -12 dB -0.156.
  return static_cast<float>(0.25220207857061455 * std::exp(0.08017836180235399 * gain) -
                            0.2522020785283656);
}

}  // namespace

GraphicEqualizer10::GraphicEqualizer10() { gains_.fill(BandFactor(0)); }

void GraphicEqualizer10::SetBandGain(int band, float gain) {
  if (band >= 0 && band < kBands) gains_[band] = BandFactor(gain);
}

void GraphicEqualizer10::SetPreamp(float gain) {
  preamp_ = static_cast<float>(std::pow(10.0, std::clamp(gain, -20.0f, 20.0f) / 20));
}

void GraphicEqualizer10::ClearHistory() { channels_ = {}; }

double GraphicEqualizer10::Pass::Process(const EqualizerBands& bands, int b, double x) {
  const double y =
      FlushTiny(bands[b].alpha * (x - x2[b]) + bands[b].gamma * y1[b] - bands[b].beta * y2[b]);
  x2[b] = x1[b];
  x1[b] = x;
  y2[b] = y1[b];
  y1[b] = y;
  return y;
}

// The bands stand side by side in the first pass. In the second each one hears
// what those before it have added.
float GraphicEqualizer10::Channel::Process(const EqualizerBands& bands,
                                           const std::array<double, kBands>& gains, float sample) {
  // With the 4, a lone band of factor f yields x * (1 + 4f + 4f^2) at its centre, that is x * (1 +
  // 2f)^2.
  const double input = 4.0 * sample;
  double sum = 0;
  for (int b = 0; b < kBands; ++b) sum += first.Process(bands, b, input) * gains[b];
  for (int b = 0; b < kBands; ++b) sum += second.Process(bands, b, sum) * gains[b];
  return static_cast<float>(sum + sample);
}

void GraphicEqualizer10::Process(float* samples, int frames, int rate, int channels) {
  // The limit lies well above the 4e-11 of a band at 0 dB, so untouched bands count as flat.
  const bool flat =
      std::none_of(gains_.begin(), gains_.end(), [](double gain) { return std::abs(gain) > 1e-7; });
  if (preamp_ != 1) {
    for (int i = 0; i < frames * channels; ++i) samples[i] *= preamp_;
  }
  // The filters hear nothing while flat; cleared, they don't bring back old sound when a band is
  // raised later.
  if (flat) return ClearHistory();
  if (rate != rate_) {
    rate_ = rate;
    ClearHistory();
  }
  const EqualizerBands& bands = EqualizerBandsFor(rate);
  // Takes one channel at a time over all frames, stepping from sample to sample of that channel.
  for (int c = 0; c < std::min(channels, kMaxChannels); ++c) {
    for (int i = c; i < frames * channels; i += channels) {
      samples[i] = channels_[c].Process(bands, gains_, samples[i]);
    }
  }
}

}  // namespace dsp
