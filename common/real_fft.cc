#include "common/real_fft.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace zenmo {
namespace {

struct View {
  float* real;
  float* imaginary;
};

// One step of a transform that sorts itself: out of `stride` interleaved
// transforms of n numbers each it makes 4 * stride of n / 4. Root k of n lies at
// index 2 * k * stride of the table.
void FourWayStep(int n, int stride, const float* __restrict root_real,
                 const float* __restrict root_imaginary, View in, View out) {
  const int quarter = n / 4;
  for (int p = 0; p < quarter; ++p) {
    const int k = 2 * p * stride;
    const float w1r = root_real[k], w1i = root_imaginary[k];
    const float w2r = root_real[2 * k], w2i = root_imaginary[2 * k];
    // The table ends at half a turn, which three quarters may pass.
    const float w3r = w1r * w2r - w1i * w2i, w3i = w1r * w2i + w1i * w2r;

    const float* __restrict ar = in.real + stride * p;
    const float* __restrict ai = in.imaginary + stride * p;
    const int next = stride * quarter;
    float* __restrict yr = out.real + stride * 4 * p;
    float* __restrict yi = out.imaginary + stride * 4 * p;
    for (int q = 0; q < stride; ++q) {
      const float sum_ac_r = ar[q] + ar[q + 2 * next], sum_ac_i = ai[q] + ai[q + 2 * next];
      const float dif_ac_r = ar[q] - ar[q + 2 * next], dif_ac_i = ai[q] - ai[q + 2 * next];
      const float sum_bd_r = ar[q + next] + ar[q + 3 * next];
      const float sum_bd_i = ai[q + next] + ai[q + 3 * next];
      const float dif_bd_r = ar[q + next] - ar[q + 3 * next];
      const float dif_bd_i = ai[q + next] - ai[q + 3 * next];

      yr[q] = sum_ac_r + sum_bd_r;
      yi[q] = sum_ac_i + sum_bd_i;
      const float y1r = dif_ac_r + dif_bd_i, y1i = dif_ac_i - dif_bd_r;
      yr[q + stride] = y1r * w1r - y1i * w1i;
      yi[q + stride] = y1r * w1i + y1i * w1r;
      const float y2r = sum_ac_r - sum_bd_r, y2i = sum_ac_i - sum_bd_i;
      yr[q + 2 * stride] = y2r * w2r - y2i * w2i;
      yi[q + 2 * stride] = y2r * w2i + y2i * w2r;
      const float y3r = dif_ac_r - dif_bd_i, y3i = dif_ac_i + dif_bd_r;
      yr[q + 3 * stride] = y3r * w3r - y3i * w3i;
      yi[q + 3 * stride] = y3r * w3i + y3i * w3r;
    }
  }
}

// The last step when the size is no power of four.
void TwoWayStep(int stride, View in, View out) {
  for (auto [x, y] : {std::pair(in.real, out.real), std::pair(in.imaginary, out.imaginary)}) {
    for (int q = 0; q < stride; ++q) {
      y[q] = x[q] + x[q + stride];
      y[q + stride] = x[q] - x[q + stride];
    }
  }
}

}  // namespace

void Spectrum::Clear() {
  std::fill(real.begin(), real.end(), 0.0f);
  std::fill(imaginary.begin(), imaginary.end(), 0.0f);
}

RealFft::RealFft(int size) : half_(size / 2), roots_(half_), data_(half_), scratch_(half_) {
  for (int k = 0; k < half_; ++k) {
    double angle = -2 * std::numbers::pi * k / size;
    roots_.real[k] = static_cast<float>(std::cos(angle));
    roots_.imaginary[k] = static_cast<float>(std::sin(angle));
  }
}

void RealFft::Transform(bool inverse) {
  View in{data_.real.data(), data_.imaginary.data()};
  View out{scratch_.real.data(), scratch_.imaginary.data()};
  // Swapping the two parts before and after turns the exponent's sign.
  if (inverse) {
    std::swap(in.real, in.imaginary);
    std::swap(out.real, out.imaginary);
  }
  const float* const start = in.real;
  int stride = 1;
  for (int n = half_; n > 1; n /= 4, stride *= 4) {
    if (n == 2) {
      TwoWayStep(stride, in, out);
    } else {
      FourWayStep(n, stride, roots_.real.data(), roots_.imaginary.data(), in, out);
    }
    std::swap(in, out);
  }
  if (in.real != start) std::swap(data_, scratch_);
}

void RealFft::Forward(const float* signal, Spectrum* spectrum) {
  for (int i = 0; i < half_; ++i) {
    data_.real[i] = signal[2 * i];
    data_.imaginary[i] = signal[2 * i + 1];
  }
  Transform(false);

  const float* zr = data_.real.data();
  const float* zi = data_.imaginary.data();
  spectrum->real[0] = zr[0] + zi[0];
  spectrum->real[half_] = zr[0] - zi[0];
  spectrum->imaginary[0] = spectrum->imaginary[half_] = 0;
  for (int k = 1; k < half_; ++k) {
    const int mirror = half_ - k;
    const float even_r = (zr[k] + zr[mirror]) / 2, even_i = (zi[k] - zi[mirror]) / 2;
    const float odd_r = (zi[k] + zi[mirror]) / 2, odd_i = (zr[mirror] - zr[k]) / 2;
    const float wr = roots_.real[k], wi = roots_.imaginary[k];
    spectrum->real[k] = even_r + odd_r * wr - odd_i * wi;
    spectrum->imaginary[k] = even_i + odd_r * wi + odd_i * wr;
  }
}

void RealFft::Inverse(const Spectrum& spectrum, float* signal) {
  const float* xr = spectrum.real.data();
  const float* xi = spectrum.imaginary.data();
  for (int k = 0; k < half_; ++k) {
    const int mirror = half_ - k;
    const float even_r = (xr[k] + xr[mirror]) / 2, even_i = (xi[k] - xi[mirror]) / 2;
    const float dif_r = (xr[k] - xr[mirror]) / 2, dif_i = (xi[k] + xi[mirror]) / 2;
    const float wr = roots_.real[k], wi = -roots_.imaginary[k];
    const float odd_r = dif_r * wr - dif_i * wi, odd_i = dif_r * wi + dif_i * wr;
    data_.real[k] = even_r - odd_i;
    data_.imaginary[k] = even_i + odd_r;
  }
  Transform(true);
  for (int i = 0; i < half_; ++i) {
    signal[2 * i] = data_.real[i];
    signal[2 * i + 1] = data_.imaginary[i];
  }
}

}  // namespace zenmo
