/*
 * Adds a boosted low band to stereo samples and holds the mixture near full scale by turning down
 * the band rather than everything. Configure sets the coefficients and the pace; Process filters
 * the mean of both channels, adds it to each and lets FollowPeak choose the gain for the next
 * frame. Gain and filter history outlast both calls, so a new maximum is approached gradually.
 */
#include "dsp/engine/bundle/bass_stage.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "dsp/engine/bundle/bundle_config.h"
#include "dsp/engine/bundle/saturate.h"

namespace dsp {
namespace {

constexpr int kExtraBits = 10;
constexpr int32_t kPeakTarget = 33170337;         // just below full scale
constexpr int32_t kVolumeTarget = 32767 * 65536;  // 0 dB

// By rate index.
constexpr int32_t kAttack[] = {27571, 28909, 29205, 30057, 30778, 30935, 31383, 31757, 31838};
constexpr int32_t kDecay[] = {44, 32, 29, 22, 16, 15, 11, 8, 7};
constexpr int32_t kVolumePace[] = {25889, 18850, 17331, 13026, 9468, 8702, 6533, 4745, 4360};

// The upper half of `factor` times `value`.
int32_t MultiplyHigh(int32_t factor, int32_t value) {
  return static_cast<int32_t>(int64_t{factor >> 16} * value >> 16);
}

}  // namespace

BandPass BassStage::DesignBand(int rate_index, int centre_index) {
  constexpr double kFrequency[] = {55, 66, 78, 90};
  constexpr double kQ[] = {2.3, 2.0, 1.6, 1.3};
  const double level = std::pow(10, -0.1 / 20);

  double omega = 2 * std::numbers::pi * kFrequency[centre_index] / kBundleRates[rate_index];
  double width = std::tan(omega / 2 / kQ[centre_index]);
  // At 44100 Hz and index 0, width is 0.0017 and b2 0.9966, which makes a0 0.00168: a narrow band
  // that peaks at -0.1 dB.
  double b2 = (1 - width) / (1 + width);
  auto q30 = [](double value) { return static_cast<int32_t>(std::lround(value * (1 << 30))); };
  return {q30(level * (1 - b2) / 2), q30(-b2), q30((1 + b2) * std::cos(omega))};
}

int32_t BassStage::MaximumGain(int decibels) {
  // Less 1, because the dry signal passes as well. 18 dB gives 6.94, and Q28 holds less than 8 in
  // 32 bits, so 20 dB would overflow.
  return static_cast<int32_t>(std::lround((std::pow(10, decibels / 20.0) - 1) * (1 << 28)));
}

void BassStage::Configure(const Params& params) {
  *band_ = DesignBand(params.rate_index, params.centre_index);
  maximum_gain_ = MaximumGain(params.effect_level + (params.high_pass ? 3 : 0));
  attack_ = kAttack[params.rate_index];
  decay_ = kDecay[params.rate_index];
  volume_pace_ = kVolumePace[params.rate_index];
  fade_.Switch(params.on, params.rate_index);
}

void BassStage::FollowPeak(int32_t peak) {
  State& s = *state_;
  if (peak > kPeakTarget) {
    // Multiplies by attack_ / 32768, about 0.97 at 48000 Hz, so the gain halves in some 24 loud
    // frames.
    s.gain = static_cast<int32_t>(int64_t{s.gain} * attack_ >> 16) * 2;
  } else if (s.gain > maximum_gain_) {
    s.gain -= decay_ << 10;
  } else {
    s.gain += decay_ << 10;
  }
  // Starts at 0 and so fades the mixture in. The shift ends the climb within 2^21 of the target,
  // about 0.1 percent.
  s.volume += volume_pace_ * ((kVolumeTarget - s.volume) >> 21);
}

void BassStage::Process(int16_t* samples, int frames, int16_t* scratch) {
  if (!fade_.active()) return;
  for (int i = 0; i < 2 * frames; i += 2) {
    int32_t left = samples[i] << kExtraBits;
    int32_t right = samples[i + 1] << kExtraBits;
    int32_t bass = band_->Process(state_->band, (left >> 1) + (right >> 1));
    bass = MultiplyHigh(state_->gain, bass) << 4;
    left = MultiplyHigh(state_->volume, left + bass) << 1;
    right = MultiplyHigh(state_->volume, right + bass) << 1;
    FollowPeak(std::max(std::abs(left), std::abs(right)));
    // The dry samples stay untouched for Mix. A peak that outruns the gain is clipped here.
    scratch[i] = Saturate16(left >> kExtraBits);
    scratch[i + 1] = Saturate16(right >> kExtraBits);
  }
  fade_.Mix(scratch, samples, frames);
}

}  // namespace dsp
