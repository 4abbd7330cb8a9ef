/*
 * Converts, windows and transforms the channels one by one in the same scratch buffers, and keeps
 * only their powers. bands_ points into powers_, so the results hold until the next Compute.
 */
#include "playcore/audio/spectrum_analyzer.h"

#include <cmath>
#include <numbers>

#include "playcore/common/pcm_conversion.h"

namespace playcore {

void SpectrumAnalyzer::Compute(const ASPBuffer::Frame& frame) {
  // There is no transform before the first frame, and bins() reads its length from it, so bins()
  // needs a Compute first.
  if (!fft_ || fft_->length() != frame.length) SetLength(frame.length);
  powers_.resize(frame.channels);
  bands_.clear();
  for (int channel = 0; channel < frame.channels; ++channel) {
    ConvertPcmSamples(frame.Channel(channel), frame.length, frame.bits_per_sample, false,
                      samples_.data(), 32, true);
    // Works in place, which is fine because the next channel's conversion overwrites samples_.
    for (int i = 0; i < frame.length; ++i) samples_[i] *= window_[i];
    fft_->Transform(samples_.data(), real_.data(), imaginary_.data());

    std::vector<float>& power = powers_[channel];
    power.resize(bins());
    for (int i = 0; i < bins(); ++i) power[i] = real_[i] * real_[i] + imaginary_[i] * imaginary_[i];
    bands_.push_back(power.data());
  }
}

// A Hann window that repeats seamlessly.
void SpectrumAnalyzer::SetLength(int length) {
  fft_ = std::make_unique<RealFft>(length);
  window_.resize(length);
  for (int i = 0; i < length; ++i) {
    // For 2048 samples the window starts at 0 and reaches 1 at sample 1024.
    window_[i] = static_cast<float>(0.5 - 0.5 * std::cos(2 * std::numbers::pi * i / length));
  }
  for (std::vector<float>* buffer : {&samples_, &real_, &imaginary_}) buffer->resize(length);
}

}  // namespace playcore
