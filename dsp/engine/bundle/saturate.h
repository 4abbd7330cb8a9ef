/*
 * Clamps wide results to the nearest limit before narrowing them, so that overflow clips instead
 * of wrapping.
 */
#pragma once

#include <algorithm>
#include <cstdint>

namespace dsp {

inline int16_t Saturate16(int32_t value) {
  return static_cast<int16_t>(std::clamp<int32_t>(value, INT16_MIN, INT16_MAX));
}

inline int32_t Saturate32(int64_t value) {
  return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

}  // namespace dsp
