// The transform of the band energies: a radix-2 FFT, decimation in time, on doubles. A hash
// compares differences that may be tiny, so another FFT would change stored fingerprints.
#pragma once

#include <array>

namespace playcore {

class ComplexFft {
 public:
  static constexpr int kSize = 2048;
  struct Complex {
    double real;
    double imaginary;
  };
  using Values = std::array<Complex, kSize>;

  ComplexFft();

  // In place and unscaled.
  void Transform(Values* values) const;

 private:
  // Those of the pass whose butterflies reach over h values begin at index h.
  Values twiddles_{};
};

}  // namespace playcore
