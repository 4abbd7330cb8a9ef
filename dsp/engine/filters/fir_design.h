// Windowed-sinc design of low-pass filters.
#pragma once

#include <vector>

namespace dsp {

enum class Window {
  kRectangular = 1,
  kHamming,
  kHann,
  kSine,
  kLanczos,
  kTriangular,
  kTriangularOverCount,
  kGaussian,
  kBartlettHann,
  kBlackman,
  kNuttall,
  kBlackmanHarris,
  kBlackmanNuttall,
  kFlatTop,
};

// The taps of a linear-phase low-pass. Their count is odd and at least 3:
// any other gives none.
std::vector<float> DesignLowPassFir(Window window, int taps, double rate, double cut_off);

}  // namespace dsp
