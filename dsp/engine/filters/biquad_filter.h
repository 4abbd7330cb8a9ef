// A second-order filter over one channel.
#pragma once

#include <cmath>
#include <numbers>

namespace dsp {

// Takes values too small to survive to 0, so that no denormal number goes
// round in a feedback path.
template <class Real>
Real FlushTiny(Real value) {
  return (value + Real(1e-18)) - Real(1e-18);
}

template <class Real>
class BiquadFilter {
 public:
  // Both designs forget the filter's past. Frequencies in Hz.
  void DesignLowPass(double frequency, double rate, double q) {
    double cosine = std::cos(Omega(frequency, rate));
    Design(frequency, rate, q, (1 - cosine) / 2, 1 - cosine, (1 - cosine) / 2);
  }
  // The peak gain is Q.
  void DesignBandPass(double frequency, double rate, double q) {
    double sine = std::sin(Omega(frequency, rate));
    Design(frequency, rate, q, sine / 2, 0, -sine / 2);
  }

  Real Process(Real x) {
    Real y = FlushTiny(b0_ * x + b1_ * x1_ + b2_ * x2_ + a1_ * y1_ + a2_ * y2_);
    x2_ = x1_;
    x1_ = x;
    y2_ = y1_;
    y1_ = y;
    return y;
  }

 private:
  static double Omega(double frequency, double rate) {
    return 2 * std::numbers::pi * frequency / rate;
  }

  void Design(double frequency, double rate, double q, double b0, double b1, double b2) {
    double omega = Omega(frequency, rate);
    double alpha = std::sin(omega) / (2 * q);
    double a0 = 1 + alpha;
    *this = BiquadFilter();
    b0_ = static_cast<Real>(b0 / a0);
    b1_ = static_cast<Real>(b1 / a0);
    b2_ = static_cast<Real>(b2 / a0);
    a1_ = static_cast<Real>(2 * std::cos(omega) / a0);
    a2_ = static_cast<Real>(-(1 - alpha) / a0);
  }

  Real b0_ = 0, b1_ = 0, b2_ = 0;
  Real a1_ = 0, a2_ = 0;  // already negated
  Real x1_ = 0, x2_ = 0, y1_ = 0, y2_ = 0;
};

}  // namespace dsp
