/*
 * Converts the interleaved frame to floats in one go, then picks out, windows and transforms one
 * channel after the other. The squared magnitudes stay in powers_, and bands_ holds pointers into
 * it, which the next Compute replaces.
 */
#include "playcore/audio/spectrum/spectrum_analyzer.h"

#include <cmath>
#include <numbers>

#include "common/pcm_conversion.h"

namespace playcore {

void SpectrumAnalyzer::Compute(const ASPBuffer::Frame& frame) {
  const int length = frame.length;
  const int channels = frame.channels;
  // The window's size doubles as the current length, so transform and window are rebuilt only when
  // it changes.
  if (static_cast<int>(window_.size()) != length) SetLength(length);
  samples_.resize(length * channels);
  zenmo::ConvertPcmSamples(frame.samples.get(), length * channels, frame.bits_per_sample, false,
                           samples_.data(), 32, true);

  powers_.resize(channels);
  bands_.clear();
  for (int channel = 0; channel < channels; ++channel) {
    for (int i = 0; i < length; ++i) signal_[i] = samples_[i * channels + channel] * window_[i];
    fft_->Forward(signal_.data(), &spectrum_);

    std::vector<float>& power = powers_[channel];
    power.resize(bins());
    for (int i = 0; i < bins(); ++i) {
      power[i] =
          spectrum_.real[i] * spectrum_.real[i] + spectrum_.imaginary[i] * spectrum_.imaginary[i];
    }
    bands_.push_back(power.data());
  }
}

// A Hann window that repeats seamlessly.
void SpectrumAnalyzer::SetLength(int length) {
  fft_.emplace(length);
  spectrum_ = zenmo::Spectrum(length);
  signal_.resize(length);
  window_.resize(length);
  for (int i = 0; i < length; ++i) {
    // Dividing by length, not length - 1, leaves out the closing zero, which is the first value of
    // the next period.
    window_[i] = static_cast<float>(0.5 - 0.5 * std::cos(2 * std::numbers::pi * i / length));
  }
}

}  // namespace playcore
