/*
 * Measures each block through the band-pass, derives one target gain from the louder channel and
 * glides each channel's own gain towards it. Filters, gains and the fade-in count last from block
 * to block until Restart.
 */
#include "dsp/engine/dynamics/auto_gain_control.h"

#include <algorithm>
#include <cmath>

namespace dsp {

template <class Real>
void BasicAutoGainControl<Real>::Restart() {
  blocks_since_restart_ = 0;
  for (Channel& channel : channels_) {
    channel.measure.DesignBandPass(2200, rate_, 0.33);
    channel.gain = 1;
  }
}

template <class Real>
Real BasicAutoGainControl<Real>::Correction(const float* samples, int frames, int channels) {
  constexpr int kFadeIn = 100;
  Real energy = 0;
  for (int c = 0; c < channels; ++c) {
    Real sum = 0;
    for (int i = 0; i < frames; ++i) {
      Real y = channels_[c].measure.Process(samples[i * channels + c]);
      sum += y * y;
    }
    energy = std::max(energy, sum / frames);
  }
  if (blocks_since_restart_ < kFadeIn) ++blocks_since_restart_;
  Real level = 10 * std::log10(energy + Real(1e-10)) + 23;
  Real change = (level * slope_ - level) * blocks_since_restart_ / kFadeIn;
  // At -43 dB the level is -20; a slope of 0.5 asks for +10 dB once faded in. The square takes off
  // 0.5, so 9.5 dB give a factor of about 2.99.
  return std::pow(Real(10), (change - 50 * (change / 100) * (change / 100)) / 20);
}

template <class Real>
void BasicAutoGainControl<Real>::Process(float* samples, int frames, int channels) {
  if (frames <= 0) return;  // a mean over nothing would stay in the gain for good
  Real target = Correction(samples, frames, channels) * gain_;
  for (int c = 0; c < channels; ++c) {
    Real gain = channels_[c].gain;
    // Dividing by at least the block's length keeps the gain from overshooting. Rises take 16
    // times as long as falls.
    Real step = (target - gain) / std::max(frames, rate_ / 40);
    if (step > 0) step /= 16;
    for (int i = c; i < frames * channels; i += channels) {
      samples[i] = static_cast<float>(samples[i] * gain);
      gain = std::clamp(gain + step, -maximum_gain_, maximum_gain_);
    }
    channels_[c].gain = gain;
  }
}

// The members are defined here, so other types would not link.
template class BasicAutoGainControl<float>;
template class BasicAutoGainControl<double>;

}  // namespace dsp
