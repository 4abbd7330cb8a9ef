/*
 * Converts through a base 10 logarithm and its inverse, rounding to whole numbers.
 */
#include "playcore/common/volume_conversion.h"

#include <cmath>
#include <stdexcept>

namespace playcore {
namespace {

int RoundToInt(double value) {
  double rounded = std::round(value);
  // The negated comparison also refuses NaN, which log10 gives for a negative volume.
  if (!(std::abs(rounded) <= 0x7FFFFFFF)) throw std::range_error("no such volume");
  return static_cast<int>(rounded);
}

}  // namespace

int LinearToDirectShowVolume(int linear) {
  // Zero would give minus infinity and throw, so it is handled apart. 5000 gives 2000 *
  // log10(0.5), about -602.
  return linear == 0 ? -10000 : RoundToInt(2000 * std::log10(linear / 10000.0));
}

int DirectShowToLinearVolume(int attenuation) {
  return RoundToInt(std::pow(10, attenuation / 2000.0) * 10000);
}

}  // namespace playcore
