// The tone that goes with the bass enhancer: five peaking equalisers, one after
// the other, over one channel.
#pragma once

#include <array>

namespace dsp {

class BassToneCurve {
 public:
  explicit BassToneCurve(int rate);

  float Process(float x);

 private:
  // y = b0 x + b2 x2 + a1 (y1 - x1) + a2 y2
  struct Section {
    double b0, b2, a1, a2;
    double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
  };

  std::array<Section, 5> sections_;
};

}  // namespace dsp
