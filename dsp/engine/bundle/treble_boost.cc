#include "dsp/engine/bundle/treble_boost.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "dsp/engine/bundle/bundle_config.h"
#include "dsp/engine/bundle/saturate.h"

namespace dsp {
namespace {

constexpr int kLowestRate = 4;

}  // namespace

TrebleBoost::Coefficients TrebleBoost::Design(int rate_index, int decibels) {
  // The higher the boost, the fewer bits remain for it. The level at 0 Hz lies
  // a little below 0 dB.
  const int shift = decibels <= 6 ? 1 : decibels <= 12 ? 2 : 3;
  constexpr double kLevel[] = {0, 0.9909, 0.99323, 0.9956};

  double corner = std::tan(std::numbers::pi * 8000 / kBundleRates[rate_index]);
  double b1 = std::round((1 - corner) / (1 + corner) * 32768);
  double low = 1 - b1 / 32768;
  double high = (1 + b1 / 32768) * std::pow(10, decibels / 20.0);
  double half = kLevel[shift] / 2 * (1 << (15 - shift));
  auto a0 = static_cast<int16_t>(std::lround(half * (low + high)));
  auto a1 = static_cast<int16_t>(std::lround(half * (low - high)));
  // At 22050 Hz they stand the other way round: the same level at every
  // frequency, with another phase.
  if (rate_index == kLowestRate) std::swap(a0, a1);
  return {a1, a0, static_cast<int16_t>(b1), static_cast<int16_t>(shift)};
}

void TrebleBoost::Configure(int rate_index, int decibels) {
  on_ = rate_index >= kLowestRate && decibels > 0;
  if (!on_) return;
  *coefficients_ = Design(rate_index, std::min(decibels, 15));
  std::fill_n(state_, 2, State{});
}

void TrebleBoost::Process(int16_t* samples, int frames) {
  if (!on_) return;
  const Coefficients c = *coefficients_;
  for (int i = 0; i < 2 * frames; ++i) {
    State& s = state_[i % 2];
    int32_t x = samples[i];
    int32_t y = c.a0 * x + c.a1 * s.x1 + static_cast<int32_t>(int64_t{c.b1} * s.y1 >> 15);
    s = {x, y};
    samples[i] = Saturate16(y >> (15 - c.shift));
  }
}

}  // namespace dsp
