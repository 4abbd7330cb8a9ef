#include "common/real_fft.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>

namespace zenmo {
namespace {

TEST(RealFft, TransformsThereAndBack) {
  for (int size : {4, 8, 16, 32, 2048}) {
    SCOPED_TRACE(size);
    std::vector<float> signal(size);
    for (int i = 0; i < size; ++i) signal[i] = static_cast<float>(i * i % 7 - 3);
    RealFft fft(size);
    Spectrum spectrum(size);
    fft.Forward(signal.data(), &spectrum);
    for (int bin = 0; bin <= size / 2; bin += std::max(size / 8, 1)) {
      std::complex<double> expected = 0;
      for (int i = 0; i < size; ++i) {
        expected += std::polar<double>(1, -2 * std::numbers::pi * bin * i / size) *
                    std::complex<double>(signal[i]);
      }
      EXPECT_NEAR(spectrum.real[bin], expected.real(), 1e-4 * size) << bin;
      EXPECT_NEAR(spectrum.imaginary[bin], expected.imag(), 1e-4 * size) << bin;
    }
    std::vector<float> back(size);
    fft.Inverse(spectrum, back.data());
    for (int i = 0; i < size; ++i) ASSERT_NEAR(back[i], signal[i] * size / 2, 1e-4 * size) << i;
  }
}

}  // namespace
}  // namespace zenmo
