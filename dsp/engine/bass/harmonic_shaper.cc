/*
 * Turns a table of harmonics into one polynomial at construction, so that each sample costs a
 * single evaluation and a DC blocker. Process carries the blocker's state from sample to sample.
 */
#include "dsp/engine/bass/harmonic_shaper.h"

#include <algorithm>
#include <cmath>

#include "dsp/engine/filters/biquad_filter.h"

namespace dsp {

HarmonicShaper::HarmonicShaper(const Harmonics& harmonics) {
  float largest = 0;
  float sum = 0;
  for (float amplitude : harmonics) {
    largest = std::max(largest, std::abs(amplitude));
    sum += std::abs(amplitude);
  }
  // An amplitude of 0.5 gives 5,000 samples.
  warm_up_ = static_cast<int>(largest * 10000);
  // Each Chebyshev polynomial stays within 1 for inputs within 1, so amplitudes that add up to at
  // most 1 keep the sum there too.
  double scale = sum < 1 ? 1 : 1.0 / sum;

  // The Chebyshev polynomial Tk makes harmonic k of a sine; each follows from
  // the two before it: T(k+1) = 2x Tk - T(k-1).
  std::array<double, 11> before{1}, current{0, 1}, power_series{};
  for (float amplitude : harmonics) {
    std::array<double, 11> next{};
    for (size_t i = 0; i < next.size(); ++i) {
      power_series[i] += scale * amplitude * current[i];
      next[i] = (i > 0 ? 2 * current[i - 1] : 0) - before[i];
    }
    before = current;
    current = next;
  }
  std::copy(power_series.begin(), power_series.end(), polynomial_.begin());
}

void HarmonicShaper::Clear() {
  warmed_up_ = 0;
  last_shaped_ = last_output_ = 0;
}

float HarmonicShaper::Process(float x) {
  float shaped = 0;
  // Horner's scheme, from the highest power down.
  for (int i = 10; i >= 0; --i) shaped = shaped * x + polynomial_[i];
  last_output_ = FlushTiny(0.999f * last_output_ + shaped - last_shaped_);
  last_shaped_ = shaped;
  // The blocker has run on this sample already: it settles while the input is still passed
  // through.
  if (warmed_up_ >= warm_up_) return last_output_;
  ++warmed_up_;
  return x;
}

}  // namespace dsp
