// Tones for tests, and how strong one is in a block of samples.
#pragma once

#include <cmath>
#include <complex>
#include <cstdint>
#include <numbers>
#include <vector>

namespace playcore {

// The same in both channels.
inline std::vector<int16_t> StereoTone(double frequency, int sample_rate, int frames,
                                       double amplitude) {
  std::vector<int16_t> samples;
  for (int i = 0; i < frames; ++i) {
    const double angle = 2 * std::numbers::pi * frequency * i / sample_rate;
    const auto sample = static_cast<int16_t>(std::lround(32767 * amplitude * std::sin(angle)));
    samples.insert(samples.end(), {sample, sample});
  }
  return samples;
}

// Of the left channel from `first_frame` on, against full scale, in dB.
inline double ToneLevel(const std::vector<int16_t>& stereo, double frequency, int sample_rate,
                        int first_frame) {
  const int frames = static_cast<int>(stereo.size()) / 2;
  std::complex<double> sum = 0;
  double weights = 0;
  for (int i = first_frame; i < frames; ++i) {
    const double turn = 2 * std::numbers::pi * (i - first_frame) / (frames - first_frame);
    const double weight = 1 - std::cos(turn);  // a window, for frequencies that don't fit
    weights += weight;
    sum += weight * stereo[2 * i] *
           std::polar(1.0, -2 * std::numbers::pi * frequency * i / sample_rate);
  }
  return 20 * std::log10(2 * std::abs(sum) / weights / 32767);
}

}  // namespace playcore
