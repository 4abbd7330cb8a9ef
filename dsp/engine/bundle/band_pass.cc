#include "dsp/engine/bundle/band_pass.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/engine/bundle/bundle_config.h"

namespace dsp {
namespace {

// Coefficients times powers of x, which is Q15. The result is Q22.
template <size_t N>
int32_t Polynomial(const int32_t (&coefficients)[N], int32_t x) {
  int32_t sum = 0;
  int32_t power = 32767;
  for (int32_t c : coefficients) {
    sum += c * power >> 5;
    power = power * x >> 15;
  }
  return sum;
}

}  // namespace

BandPass DesignBandPass(int rate_index, int frequency, int q, int decibels) {
  const int rate = kBundleRates[rate_index];
  const auto scale = static_cast<int32_t>(std::lround(2 * std::numbers::pi * (1 << 25) / rate));
  const int32_t omega = scale * frequency;  // Q25
  const int32_t omega15 = omega >> 10;
  const auto width =
      static_cast<int32_t>(std::lround(3200 * std::pow(10, std::max(0, -decibels) / 20.0)));

  const int32_t beta =
      ((width * omega15 >> 3) - q * (1 << 18)) / ((q * (1 << 19) + (width * omega15 >> 2)) >> 16);
  const int32_t b2 = beta * (1 << 15);
  const int32_t feedback = (1 << 30) - b2;  // b1 at 0 Hz

  // Close to 0 Hz the pole needs all bits; elsewhere 16 bits do.
  const int32_t position = frequency * 32768;
  if (position <= rate * 298 || (position <= rate * 386 && q > 300)) {
    constexpr int32_t kOneMinusCosine[] = {0, -6, 16586, -44};
    int32_t x = static_cast<int32_t>(int64_t{omega >> 6} * 32595 >> 16);
    int32_t k = 2 * Polynomial(kOneMinusCosine, x) >> 10;
    return {(b2 + (1 << 30)) >> 1, b2, feedback - (k * (feedback >> 16) >> 6)};
  }
  constexpr int32_t kCosine[] = {4096, -36, -19725, -2671, 23730, -9490};
  int32_t x = static_cast<int32_t>(int64_t{omega15} * 20859 >> 16);
  // Close to half the rate the sum exceeds -1, and at -1 the filter would ring for ever.
  int32_t cosine = std::max(Polynomial(kCosine, x), -(1 << 22)) * (1 << 9) >> 16;
  int32_t b1 = std::max((feedback >> 16) * cosine >> 15, 1 - (feedback >> 16));
  return {((b2 + (1 << 30)) >> 17) * (1 << 16), (b2 >> 16) * (1 << 16), b1 * (1 << 16)};
}

}  // namespace dsp
