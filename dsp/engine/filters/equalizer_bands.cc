/*
 * Derives the coefficients of the ten bands from their centre frequencies and keeps a set for each
 * of four rates. A band comes from a quadratic equation whose root fixes beta, from which alpha
 * and gamma follow.
 */
#include "dsp/engine/filters/equalizer_bands.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace dsp {
namespace {

using Centres = std::array<double, 10>;  // Hz

constexpr Centres kCentres = {31, 62, 125, 250, 500, 1000, 2000, 4000, 8000, 16000};
constexpr Centres kCentres22 = {31, 62, 125, 250, 500, 1000, 2000, 4000, 8000, 11000};
constexpr Centres kCentres11 = {31, 62, 125, 250, 500, 1000, 2000, 3000, 4000, 5500};

// Solves for the pole radius that puts the -3 dB point half an octave below the
// centre.
EqualizerBand DesignBand(double centre, double rate) {
  const double lower = centre / std::sqrt(2.0);
  const double c0 = std::cos(2 * std::numbers::pi * centre / rate);
  const double c1 = std::cos(2 * std::numbers::pi * lower / rate);
  const double s1 = std::sin(2 * std::numbers::pi * lower / rate);
  const double g = std::pow(1 / std::sqrt(2.0), 2);
  const double q2 = g * c0 * c0 - 2 * g * c1 * c0 + g - s1 * s1;
  const double q1 = 2 * g * c1 * c1 + g * c0 * c0 - 2 * g * c1 * c0 - g + s1 * s1;
  const double q0 = g * c0 * c0 / 4 - g * c1 * c0 / 2 + g / 4 - s1 * s1 / 4;
  // Completes the square of q2 * x^2 + q1 * x + q0 = 0, where x is half of beta.
  const double k = q0 - q1 * q1 / (4 * q2);
  // Without a real root the band is all zeros and adds nothing to the signal.
  if (-k / q2 < 0) return {0, 0, 0};
  const double root = std::sqrt(-k / q2);
  // As q0 is a quarter of q2, the roots multiply to 1/4. Of two positive roots the smaller gives a
  // beta below 1, which keeps the filter stable.
  const double x = std::min(-q1 / (2 * q2) - root, -q1 / (2 * q2) + root);
  // An alpha of (1 - beta) / 2 makes the gain at the centre 1.
  return {static_cast<float>(2 * x), static_cast<float>(0.5 - x),
          static_cast<float>(2 * (0.5 + x) * c0)};
}

EqualizerBands DesignBands(const Centres& centres, double rate) {
  EqualizerBands bands;
  for (size_t i = 0; i < bands.size(); ++i) bands[i] = DesignBand(centres[i], rate);
  return bands;
}

}  // namespace

const EqualizerBands& EqualizerBandsFor(int rate) {
  // The first call designs all four sets, whatever its rate; the references stay valid afterwards.
  static const EqualizerBands at_11025 = DesignBands(kCentres11, 11025);
  static const EqualizerBands at_22050 = DesignBands(kCentres22, 22050);
  static const EqualizerBands at_44100 = DesignBands(kCentres, 44100);
  static const EqualizerBands at_48000 = DesignBands(kCentres, 48000);
  switch (rate) {
    case 11025: return at_11025;
    case 22050: return at_22050;
    case 48000: return at_48000;
  }
  return at_44100;
}

}  // namespace dsp
