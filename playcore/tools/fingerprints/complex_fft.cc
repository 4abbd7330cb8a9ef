/*
 * Computes an FFT in place. The constructor fills a table of twiddles; Transform puts the input in
 * bit-reversed order, then merges pairs of ever longer transforms until one covers all values.
 */
#include "playcore/tools/fingerprints/complex_fft.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "playcore/tools/fingerprints/bit_reversal.h"

namespace playcore {

// By the trigonometric recurrence, whose rounding differs from that of sine and cosine.
ComplexFft::ComplexFft() {
  for (int half = 1; half < kSize; half *= 2) {
    const double angle = -std::numbers::pi / half;
    const double sine = std::sin(angle);
    const double versine = 2 * std::sin(angle / 2) * std::sin(angle / 2);
    Complex w = {1, 0};
    for (int i = 0; i < half; ++i) {
      twiddles_[half + i] = w;
      // Turns w by the angle, as the versine is 1 - cos(angle). Both parts come from the old w,
      // since the braces are evaluated before the assignment.
      w = {w.real - sine * w.imaginary - versine * w.real,
           w.imaginary + sine * w.real - versine * w.imaginary};
    }
  }
}

void ComplexFft::Transform(Values* values) const {
  Complex* data = values->data();
  for (int i = 0; i < kSize; ++i) {
    const int partner = kBitReversal<kSize>[i];
    // Only from the lower index, or the second swap would undo the first.
    if (partner > i) std::swap(data[i], data[partner]);
  }
  for (int half = 1; half < kSize; half *= 2) {
    for (Complex* low = data; low < data + kSize; low += 2 * half) {
      Complex* high = low + half;
      for (int i = 0; i < half; ++i) {
        const Complex a = low[i], b = high[i], w = twiddles_[half + i];
        const Complex turned = {w.real * b.real - w.imaginary * b.imaginary,
                                w.real * b.imaginary + w.imaginary * b.real};
        low[i] = {a.real + turned.real, a.imaginary + turned.imaginary};
        high[i] = {a.real - turned.real, a.imaginary - turned.imaginary};
      }
    }
  }
}

}  // namespace playcore
