/*
 * Turns decibels into integer gains by splitting off whole steps of 6 dB, which become shifts, and
 * looking up or approximating the rest.
 */
#include "dsp/engine/bundle/gain_laws.h"

#include <cstdlib>

namespace dsp {

int32_t VolumeGain(int decibels) {
  // 32767 * 10^(-k / 20)
  constexpr int32_t kSteps[] = {32767, 29205, 26029, 23198, 20675, 18427};
  return kSteps[-decibels % 6] >> (-decibels / 6);
}

int32_t FineGain(int sixteenths) {
  constexpr int kSixDecibels = 6 * 16;
  constexpr int kRange = 16 * kSixDecibels;
  if (sixteenths <= -kRange) return 0;
  if (sixteenths >= kRange) return INT32_MAX;

  // A parabola through 6 dB; whole steps of 6 dB are shifts.
  int64_t rest = std::abs(sixteenths) % kSixDecibels;
  int steps = std::abs(sixteenths) / kSixDecibels;
  if (sixteenths < 0) {
    return static_cast<int32_t>((2147483647 + rest * (38836 * rest - 14884305)) >> (16 + steps));
  }
  // The range check keeps `steps` at 15 or less, so the shift never goes negative and the result
  // fits 31 bits.
  return static_cast<int32_t>((1073741823 + rest * (38836 * rest + 7442152)) >> (15 - steps));
}

}  // namespace dsp
