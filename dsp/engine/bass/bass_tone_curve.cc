/*
 * Designs five peaking sections for one rate, then sends each sample through them in turn. The
 * sections keep the history of the signal, so each channel needs an object of its own.
 */
#include "dsp/engine/bass/bass_tone_curve.h"

#include <cmath>
#include <numbers>

#include "dsp/engine/filters/biquad_filter.h"

namespace dsp {

BassToneCurve::BassToneCurve(int rate) {
  constexpr struct {
    double frequency, decibels, octaves;
  } kPeaks[] = {
      {40, 6, 1.83}, {200, -3, 4.17}, {2600, 5, 1.17}, {5600, -1, 0.83}, {12000, 4, 1.67}};

  for (size_t i = 0; i < sections_.size(); ++i) {
    const auto& peak = kPeaks[i];
    double omega = 2 * std::numbers::pi * peak.frequency / rate;
    double sine = std::sin(omega);
    // The factor omega / sine makes up for the bilinear transform, which narrows bands near the
    // top.
    double width = sine * std::sinh(std::numbers::ln2 / 2 * peak.octaves * omega / sine);
    // Half the gain, since the numerator and denominator each contribute it: 6 dB gives 1.41,
    // whose square is 2.
    double a = std::pow(10, peak.decibels / 40);
    double a0 = 1 + width / a;
    sections_[i] = {.b0 = (1 + width * a) / a0,
                    .b2 = (1 - width * a) / a0,
                    .a1 = 2 * std::cos(omega) / a0,
                    .a2 = -(1 - width / a) / a0};
  }
}

float BassToneCurve::Process(float x) {
  for (Section& s : sections_) {
    // In a peaking filter b1 equals the feedback coefficient with its sign reversed, so one
    // product serves both.
    double y = FlushTiny(s.b0 * x + s.b2 * s.x2 + s.a1 * (s.y1 - s.x1) + s.a2 * s.y2);
    s.x2 = s.x1;
    s.x1 = x;
    s.y2 = s.y1;
    s.y1 = y;
    x = static_cast<float>(y);
  }
  return x;
}

}  // namespace dsp
