// The discrete Fourier transform of real samples.
#pragma once

#include <vector>

namespace playcore {

class RealFft {
 public:
  // A power of two; throws std::invalid_argument for anything else.
  explicit RealFft(int length);

  int length() const { return length_; }
  // Unscaled. All three have `length` elements; the input may not be an output.
  void Transform(const float* input, float* real, float* imaginary) const;

 private:
  const int length_;
  std::vector<int> reversed_;           // each index with its bits in reverse
  std::vector<float> cosines_, sines_;  // of half a turn, clockwise
};

}  // namespace playcore
