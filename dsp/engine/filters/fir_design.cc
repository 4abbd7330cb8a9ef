/*
 * Samples the ideal low-pass response around a middle tap and multiplies it by a window that fades
 * it out towards the ends. The taps aren't scaled afterwards, so the gain at 0 Hz is only near 1.
 */
#include "dsp/engine/filters/fir_design.h"

#include <cmath>
#include <numbers>

namespace dsp {
namespace {

constexpr double kPi = std::numbers::pi;

// a0 + a1 cos x + a2 cos 2x + a3 cos 3x + a4 cos 4x
double CosineSum(double x, double a0, double a1, double a2 = 0, double a3 = 0, double a4 = 0) {
  return a0 + a1 * std::cos(x) + a2 * std::cos(2 * x) + a3 * std::cos(3 * x) + a4 * std::cos(4 * x);
}

// The window's value at tap i, where t is the last tap.
double WindowAt(Window window, double i, double t) {
  double x = 2 * kPi * i / t;
  double from_centre = std::abs(i - t / 2);
  switch (window) {
    // The middle lies at x = pi, where the cosine is -1, so the negative term adds up: 0.53836 +
    // 0.46164 = 1.
    case Window::kHamming: return CosineSum(x, 0.53836, -0.46164);
    case Window::kHann: return CosineSum(x, 0.5, -0.5);
    case Window::kSine: return std::sin(x / 2);
    // The quotient would be 0 / 0 in the middle; 1 is its limit.
    case Window::kLanczos: return from_centre == 0 ? 1 : std::sin(x - kPi) / (x - kPi);
    case Window::kTriangular: return (t / 2 - from_centre) * 2 / t;
    // Unlike the plain triangle, this one doesn't reach 0 at its ends: with 31 taps they get 1/31.
    case Window::kTriangularOverCount: return ((t + 1) / 2 - from_centre) * 2 / (t + 1);
    // The deviation is 0.3 of half the length, which leaves about 0.004 at the ends.
    case Window::kGaussian: return std::exp(-0.5 * std::pow((i - t / 2) / (0.3 * t / 2), 2));
    case Window::kBartlettHann: return 0.62 - 0.48 * std::abs(i / t - 0.5) - 0.38 * std::cos(x);
    case Window::kBlackman: return CosineSum(x, 0.42, -0.5, 0.08);
    case Window::kNuttall: return CosineSum(x, 0.355768, -0.487396, 0.144232, -0.012604);
    case Window::kBlackmanHarris: return CosineSum(x, 0.35875, -0.48829, 0.14128, -0.01168);
    case Window::kBlackmanNuttall:
      return CosineSum(x, 0.3635819, -0.4891755, 0.1365995, -0.0106411);
    case Window::kFlatTop: return CosineSum(x, 1, -1.93, 1.29, -0.388, 0.032);
    case Window::kRectangular: break;
  }
  return 1;
}

}  // namespace

std::vector<float> DesignLowPassFir(Window window, int taps, double rate, double cut_off) {
  // An even count has no middle tap, and a single tap would make the window divide by 0.
  if (taps < 3 || taps % 2 == 0) return {};
  int centre = (taps - 1) / 2;
  double omega = 2 * kPi * cut_off / rate;
  std::vector<float> result(taps);
  for (int i = 0; i < taps; ++i) {
    int n = i - centre;
    // The limit at n = 0: a cut-off of 8000 Hz at 44100 Hz gives 0.363.
    double sinc = n == 0 ? omega / kPi : std::sin(omega * n) / (kPi * n);
    result[i] = static_cast<float>(sinc * WindowAt(window, i, taps - 1));
  }
  return result;
}

}  // namespace dsp
