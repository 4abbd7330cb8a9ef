// The equaliser's number format: 2^26 stands for 1, so that full scale leaves
// room in 32 bits for what the bands add.
#pragma once

#include <cstdint>

namespace playcore::fixed_point {

inline constexpr int kFractionBits = 26;
inline constexpr int32_t kOne = 1 << kFractionBits;

// Of numbers that fit 32 bits; wider types save conversions where they come in
// masses.
inline int64_t Multiply(int64_t a, int64_t b) {
  return (a * b + (1 << (kFractionBits - 1))) >> kFractionBits;
}

inline int32_t FromDouble(double value) { return static_cast<int32_t>(value * kOne + 0.5); }

}  // namespace playcore::fixed_point
