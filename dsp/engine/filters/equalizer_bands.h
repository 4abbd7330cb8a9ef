// The filters of the ten-band equaliser, for each stream rate that has a set of
// its own.
#pragma once

#include <array>

namespace dsp {

// A second-order band-pass, one octave wide:
//   y = alpha * (x - x2) + gamma * y1 - beta * y2
// Rounded to floats, and held as what the filters reckon in.
struct EqualizerBand {
  double beta;
  double alpha;
  double gamma;
};

using EqualizerBands = std::array<EqualizerBand, 10>;

// Rates without a set get the one for 44100 Hz.
const EqualizerBands& EqualizerBandsFor(int rate);

}  // namespace dsp
