// The transform of the landmarks: Sorensen's split-radix FFT, decimation in frequency, on
// integers. Its rounding is a part of the fingerprints that others have stored, so no other
// FFT can take its place.
#pragma once

#include <array>
#include <cstdint>

namespace playcore {

class FixedPointSplitRadixFft {
 public:
  static constexpr int kSize = 2048;
  using Values = std::array<int32_t, kSize>;

  FixedPointSplitRadixFft();

  // In place and unscaled. Values of 16 bits can't overflow.
  void Transform(Values* real, Values* imaginary) const;

 private:
  // Leaves the bins in bit-reversed order.
  void Decimate(int32_t* x, int32_t* y, int size) const;

  Values cosines_;  // of 2 pi i / kSize, times 2^30
  Values sines_;
};

}  // namespace playcore
