/*
 * Cuts the samples into windowed frames that overlap by half, transforms each and averages the
 * logarithm of every bin's power. MeanSpectrum then derives the slope from those levels, and can
 * do so from levels of any source.
 */
#include "discverify/mean_spectrum.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/real_fft.h"

namespace discverify {
namespace {

constexpr int kHop = kFrameSize / 2;
constexpr int kSlopeBins = 6;
// Keeps the level of silence finite.
constexpr double kLeastPower = 2.2204e-16;

std::array<double, kFrameSize> BlackmanHarrisWindow() {
  std::array<double, kFrameSize> window;
  for (int i = 0; i < kFrameSize; ++i) {
    const double angle = 2 * std::numbers::pi * i / kFrameSize;
    window[i] = 0.35875 - 0.48829 * std::cos(angle) + 0.14128 * std::cos(2 * angle) -
                0.01168 * std::cos(3 * angle);
  }
  return window;
}

}  // namespace

BinValues MeasureLevels(std::span<const float> samples) {
  const std::array<double, kFrameSize> window = BlackmanHarrisWindow();
  zenmo::RealFft fft(kFrameSize);
  zenmo::Spectrum spectrum(kFrameSize);
  std::array<float, kFrameSize> frame;
  BinValues levels{};
  int frames = 0;
  // Samples that don't fill a last frame are left out: 1,535 give one frame, 1,536 give two.
  for (; samples.size() >= kFrameSize; samples = samples.subspan(kHop), ++frames) {
    for (int i = 0; i < kFrameSize; ++i) frame[i] = static_cast<float>(samples[i] * window[i]);
    fft.Forward(frame.data(), &spectrum);
    for (int bin = 0; bin < kBins; ++bin) {
      const double real = spectrum.real[bin], imaginary = spectrum.imaginary[bin];
      // Averaging logarithms keeps a few loud frames from dominating. Digital silence ends up near
      // -313, which is 20 log10 of kLeastPower.
      levels[bin] += std::log(real * real + imaginary * imaginary + kLeastPower);
    }
  }
  // The natural logarithm is the faster one.
  for (double& level : levels) level *= 20 / std::numbers::ln10 / frames;
  return levels;
}

MeanSpectrum::MeanSpectrum(const BinValues& levels) : level(levels) {
  for (int bin = 0; bin < kBins; ++bin) {
    // From bin 506 on the span shrinks, down to a slope of 0 in the last bin.
    slope[bin] = level[bin] - level[std::min(bin + kSlopeBins, kBins - 1)];
  }
}

}  // namespace discverify
