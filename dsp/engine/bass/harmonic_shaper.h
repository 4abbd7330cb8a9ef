// Adds harmonics to one channel: a polynomial that makes, of a full-scale sine,
// the harmonics of a table, followed by a DC blocker.
#pragma once

#include <array>

namespace dsp {

class HarmonicShaper {
 public:
  // Amplitudes of harmonics 1 to 10.
  using Harmonics = std::array<float, 10>;

  explicit HarmonicShaper(const Harmonics& harmonics);

  // Restarts the DC blocker and its warm-up.
  void Clear();

  // Gives the input back unchanged while the DC blocker warms up.
  float Process(float x);

 private:
  std::array<float, 11> polynomial_{};
  int warm_up_;  // in samples
  int warmed_up_ = 0;
  float last_shaped_ = 0;
  float last_output_ = 0;
};

}  // namespace dsp
