// Two samples become one: their sum, corrected by their product and held within
// the range of their width. For 24 bits see MixPcm24.
#pragma once

#include <algorithm>
#include <cstdint>

namespace playcore {

constexpr uint8_t MixU8Samples(uint8_t a, uint8_t b) {
  const int product = a * b >> 7;
  const int mix = a < 128 && b < 128 ? product : 2 * (a + b) - product - 256;
  return static_cast<uint8_t>(std::clamp(mix, 0, 255));
}

constexpr int16_t MixS16Samples(int16_t a, int16_t b) {
  const int product = a * b >> 15;
  const int mix = a < 0 && b < 0 ? a + b + product : a + b - product;
  return static_cast<int16_t>(std::clamp(mix, -32768, 32767));
}

// Unlike the integer mixers it compares with full scale, not with silence: the
// product is nearly always added.
constexpr float MixFloatSamples(float a, float b) {
  return std::clamp(a < 1 && b < 1 ? a + b + a * b : a + b - a * b, -1.0f, 1.0f);
}

}  // namespace playcore
