#include "playcore/audio/fft.h"

#include <bit>
#include <cmath>
#include <numbers>
#include <stdexcept>

namespace playcore {

RealFft::RealFft(int length) : length_(length) {
  if (length <= 0 || !std::has_single_bit(static_cast<unsigned>(length))) {
    throw std::invalid_argument("Number of samples must be power of 2");
  }
  reversed_.resize(length);
  for (int i = 1; i < length; ++i) reversed_[i] = reversed_[i / 2] / 2 + i % 2 * (length / 2);
  for (int i = 0; i < length / 2; ++i) {
    const double angle = -2 * std::numbers::pi * i / length;
    cosines_.push_back(static_cast<float>(std::cos(angle)));
    sines_.push_back(static_cast<float>(std::sin(angle)));
  }
}

void RealFft::Transform(const float* input, float* real, float* imaginary) const {
  for (int i = 0; i < length_; ++i) {
    real[i] = input[reversed_[i]];
    imaginary[i] = 0;
  }
  for (int half = 1; half < length_; half *= 2) {
    const int step = length_ / (2 * half);
    for (int start = 0; start < length_; start += 2 * half) {
      for (int i = 0; i < half; ++i) {
        const int a = start + i;
        const int b = a + half;
        const float c = cosines_[i * step];
        const float s = sines_[i * step];
        const float turned_real = c * real[b] - s * imaginary[b];
        const float turned_imaginary = c * imaginary[b] + s * real[b];
        real[b] = real[a] - turned_real;
        imaginary[b] = imaginary[a] - turned_imaginary;
        real[a] += turned_real;
        imaginary[a] += turned_imaginary;
      }
    }
  }
}

}  // namespace playcore
