/*
 * Transforms integers in place, with twiddles of 30 fractional bits. Decimate calls itself on ever
 * smaller parts and leaves the bins in bit-reversed order; Transform then swaps them into place.
 */
#include "playcore/tools/fingerprints/fixed_point_split_radix_fft.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "playcore/tools/fingerprints/bit_reversal.h"

namespace playcore {
namespace {

constexpr int kTwiddleBits = 30;

// The product needs 64 bits. The shift rounds down, not toward zero: -1 times a half gives -1.
int32_t Multiply(int32_t value, int32_t twiddle) {
  return static_cast<int32_t>(int64_t{value} * twiddle >> kTwiddleBits);
}

// Leaves the sum in `*a`, and returns the difference.
int32_t Butterfly(int32_t* a, int32_t b) { return std::exchange(*a, *a + b) - b; }

}  // namespace

FixedPointSplitRadixFft::FixedPointSplitRadixFft() {
  for (int i = 0; i < kSize; ++i) {
    const double angle = 2 * std::numbers::pi * i / kSize;
    cosines_[i] = static_cast<int32_t>(std::cos(angle) * (1 << kTwiddleBits));
    sines_[i] = static_cast<int32_t>(std::sin(angle) * (1 << kTwiddleBits));
  }
}

void FixedPointSplitRadixFft::Transform(Values* real, Values* imaginary) const {
  Decimate(real->data(), imaginary->data(), kSize);
  for (int i = 0; i < kSize; ++i) {
    const int partner = kBitReversal<kSize>[i];
    if (partner <= i) continue;
    std::swap((*real)[i], (*real)[partner]);
    std::swap((*imaginary)[i], (*imaginary)[partner]);
  }
}

// The even bins are a transform of half the size, the odd ones two of a quarter.
void FixedPointSplitRadixFft::Decimate(int32_t* x, int32_t* y, int size) const {
  if (size == 2) {
    x[1] = Butterfly(&x[0], x[1]);
    y[1] = Butterfly(&y[0], y[1]);
    return;
  }
  const int quarter = size / 4;
  // The tables are for the full size, so at size 512 every fourth entry is used. The index 3 * i0
  // * step stays below three quarters of kSize and needs no wrapping.
  const int step = kSize / size;
  for (int i0 = 0; i0 < quarter; ++i0) {
    const int i1 = i0 + quarter, i2 = i1 + quarter, i3 = i2 + quarter;
    // The sums stay in the first half, for the even bins. The differences must be taken before the
    // second half is overwritten.
    const int32_t x02 = Butterfly(&x[i0], x[i2]), x13 = Butterfly(&x[i1], x[i3]);
    const int32_t y02 = Butterfly(&y[i0], y[i2]), y13 = Butterfly(&y[i1], y[i3]);
    const int32_t cos1 = cosines_[i0 * step], sin1 = sines_[i0 * step];
    const int32_t cos3 = cosines_[3 * i0 * step], sin3 = sines_[3 * i0 * step];
    // The third quarter gets the bins 4k + 1, the last one 4k + 3.
    x[i2] = Multiply(x02 + y13, cos1) - Multiply(x13 - y02, sin1);
    y[i2] = Multiply(y02 - x13, cos1) - Multiply(x02 + y13, sin1);
    x[i3] = Multiply(x02 - y13, cos3) + Multiply(x13 + y02, sin3);
    y[i3] = Multiply(x13 + y02, cos3) - Multiply(x02 - y13, sin3);
  }
  Decimate(x, y, 2 * quarter);
  // At size 4 the odd parts are single values, which are their own transforms.
  if (quarter == 1) return;
  Decimate(x + 2 * quarter, y + 2 * quarter, quarter);
  Decimate(x + 3 * quarter, y + 3 * quarter, quarter);
}

}  // namespace playcore
