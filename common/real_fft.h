// The Fourier transform of real signals.
//
// Spectra lie in two arrays, real and imaginary parts, which keeps sums over
// many of them fast.
#pragma once

#include <vector>

namespace zenmo {

// Bins 0 to n/2 of a signal of n samples.
struct Spectrum {
  explicit Spectrum(int size) : real(size / 2 + 1), imaginary(size / 2 + 1) {}

  bool operator==(const Spectrum&) const = default;
  void Clear();

  std::vector<float> real, imaginary;
};

// One thread at a time.
class RealFft {
 public:
  // A power of two, at least 4.
  explicit RealFft(int size);

  // Unscaled: a tone of amplitude 1 gives size / 2 in its bin.
  void Forward(const float* signal, Spectrum* spectrum);

  // Gives size / 2 times the signal.
  void Inverse(const Spectrum& spectrum, float* signal);

 private:
  // Half as many complex numbers: even samples are real, odd ones imaginary.
  struct ComplexNumbers {
    explicit ComplexNumbers(int size) : real(size), imaginary(size) {}
    std::vector<float> real, imaginary;
  };

  // Transforms `data_`; `inverse` turns the exponent's sign.
  void Transform(bool inverse);

  const int half_;
  ComplexNumbers roots_;  // exp(-2 pi i k / size)
  ComplexNumbers data_, scratch_;
};

}  // namespace zenmo
