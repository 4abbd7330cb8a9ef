/*
 * Splits stereo sound into third-octave bands with one recursive filter each, and adds the bands
 * up again under their gains. SetRate designs the filters and clears their history; Process cuts
 * the sound into blocks, and each band adds its share to a common 64-bit sum. Gains are atomic, so
 * they can change while a block runs; each band reads its gain once a block.
 */
#include "playcore/audio/effects/equalizer_bank.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "playcore/audio/effects/fixed_point.h"

namespace playcore {

namespace {

// The top band's 20,000 Hz must lie below half the rate, here 22,050 Hz.
constexpr int kLowestRate = 44100;

constexpr double kFrequencies[EqualizerBank::kBands] = {
    20,  25,   31.5, 40,   50,   63,   80,   100,  125,  160,  200,  250,   315,   400,   500,  630,
    800, 1000, 1250, 1600, 2000, 2500, 3150, 4000, 5000, 6300, 8000, 10000, 12500, 16000, 20000};

// Neighbouring bands overlap: with this weight their sum is about 1.
constexpr double kBandWeight = 0.6360588843533843;

}  // namespace

EqualizerBank::EqualizerBank() {
  for (int band = 0; band < kBands; ++band) SetGain(band, 1);
  // rate_ is still 0, so this isn't taken for a repeat and designs the first filters.
  SetRate(kLowestRate);
}

void EqualizerBank::SetRate(int rate) {
  // Filters that stay act in proportion to the rate: designed for 44,100 Hz, the 1000 Hz band
  // works at 500 Hz when the sound has 22,050 Hz.
  if (rate < kLowestRate || rate == rate_) return;
  rate_ = rate;
  for (int band = 0; band < kBands; ++band) {
    filters_[band] = DesignFilter(kFrequencies[band], rate);
  }
  // Old outputs belong to other coefficients and would ring on in the new filters.
  outputs_.fill({});
  std::fill(std::begin(inputs_), std::end(inputs_), 0);
}

void EqualizerBank::SetGain(int band, double linear_gain) {
  // The largest gain that the equaliser sets, about 15.85, is weighted to 10.1, below the 32 at
  // which int32_t would overflow.
  gains_[band].store(fixed_point::FromDouble(linear_gain * kBandWeight), std::memory_order_relaxed);
}

// Solves for the pole radius that puts the half-power point on the band's lower
// edge, a sixth of an octave below the centre.
EqualizerBank::Filter EqualizerBank::DesignFilter(double frequency, int rate) {
  constexpr double kHalfPower = 0.49999999999999645;
  constexpr double kOctaves = 1.0 / 3;
  const double g = kHalfPower;
  const double to_angle = 2 * std::numbers::pi / rate;
  const double cos_centre = std::cos(frequency * to_angle);
  // For the 1000 Hz band the edge is at about 891 Hz.
  const double edge = frequency / std::pow(2, kOctaves / 2) * to_angle;
  const double cos_edge = std::cos(edge);
  const double sin2_edge = std::sin(edge) * std::sin(edge);

  const double cross = g * cos_edge * cos_centre;
  const double a = g * cos_centre * cos_centre - 2 * cross + g - sin2_edge;
  const double b =
      2 * g * cos_edge * cos_edge + g * cos_centre * cos_centre - 2 * cross - g + sin2_edge;
  const double c = g / 4 * cos_centre * cos_centre - cross / 2 + g / 4 - sin2_edge / 4;

  const double middle = -b / (2 * a);
  const double distance2 = (b * b / (4 * a) - c) / a;
  // Written this way round so that a NaN also ends in the silent band.
  if (!(distance2 >= 0)) return {};
  // c is a quarter of a, so the two roots multiply to 1/4. The smaller one lies below 1/2, which
  // keeps beta below 1 and lets the filter die away; the other would make it grow.
  const double root = middle - std::sqrt(distance2);

  // These ratios give a gain of 1 at the centre for any root. 1000 Hz at 44,100 Hz yields a beta
  // of about 0.968, an alpha of 0.016 and a gamma of 1.948.
  return {.beta = fixed_point::FromDouble(2 * root),
          .alpha = fixed_point::FromDouble(0.5 - root),
          .gamma = fixed_point::FromDouble(2 * (0.5 + root) * cos_centre)};
}

void EqualizerBank::Process(int32_t* stereo, int frames) {
  for (; frames > 0; frames -= kBlockFrames, stereo += 2 * kBlockFrames) {
    ProcessBlock(stereo, std::min(frames, kBlockFrames));
  }
}

void EqualizerBank::ProcessBlock(int32_t* stereo, int frames) {
  // All bands see the same input, and of it only how it changed in two frames.
  int32_t input_change[2 * kBlockFrames];
  int32_t history[2 * kBlockFrames + 4];
  // The two frames before the block stand in front of it, so entry i is the same channel two
  // frames before entry i + 4.
  std::copy_n(inputs_, 4, history);
  std::copy_n(stereo, 2 * frames, history + 4);
  for (int i = 0; i < 2 * frames; ++i) input_change[i] = history[i + 4] - history[i];
  // Taken from history and not from the block, which may be a single frame long.
  std::copy_n(history + 2 * frames, 4, inputs_);

  int64_t sum[2 * kBlockFrames] = {};
  for (int band = 0; band < kBands; ++band) {
    AddBand(filters_[band], gains_[band].load(std::memory_order_relaxed), input_change, frames,
            &outputs_[band], sum);
  }
  // The lowest number of all has no absolute value, which the limiter wants.
  constexpr int64_t kLimit = std::numeric_limits<int32_t>::max();
  for (int i = 0; i < 2 * frames; ++i) {
    stereo[i] = static_cast<int32_t>(std::clamp(sum[i], -kLimit, kLimit));
  }
}

void EqualizerBank::AddBand(const Filter& filter, int32_t gain, const int32_t* input_change,
                            int frames, StereoOutputs* outputs, int64_t* sum) {
  using fixed_point::Multiply;
  const auto step = [filter, gain](int64_t change, Outputs* y) {
    const int64_t now = Multiply(change, filter.alpha) + Multiply(y->last, filter.gamma) -
                        Multiply(y->before_last, filter.beta);
    // The history holds the output before the gain, so a changed gain doesn't disturb the filter.
    y->before_last = y->last;
    y->last = now;
    return Multiply(now, gain);
  };
  auto [left, right] = *outputs;  // copies, which stay in registers
  for (int i = 0; i < frames; ++i) {
    sum[2 * i] += step(input_change[2 * i], &left);
    sum[2 * i + 1] += step(input_change[2 * i + 1], &right);
  }
  *outputs = {left, right};
}

}  // namespace playcore
