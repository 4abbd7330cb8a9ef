// Samples of all widths as numbers to reckon with.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>

#include "platform/win32/types.h"

namespace sound {

// The lowest byte comes first. Without padding, an array of these has the layout of packed 24-bit
// sound.
struct Packed24 {
  BYTE bytes[3];
};

// Full level depends on the width. What is louder is clipped, but for floats.
template <class Integer>
double ValueOf(Integer sample) {
  return sample;
}
// Rounds first, then clips in 64 bits, and narrows last, so that nothing wraps: 40000 becomes
// 32767 in 16 bits.
template <class Integer>
void SetValue(double value, Integer* sample) {
  using Limits = std::numeric_limits<Integer>;
  *sample =
      static_cast<Integer>(std::clamp<int64_t>(std::llrint(value), Limits::min(), Limits::max()));
}

// Unsigned sound is silent at 128: 0 stands for -128 and 255 for 127.
inline double ValueOf(BYTE sample) { return sample - 128; }
inline void SetValue(double value, BYTE* sample) {
  *sample = static_cast<BYTE>(128 + std::clamp(std::lrint(value), -128L, 127L));
}

inline double ValueOf(float sample) { return sample; }
inline void SetValue(double value, float* sample) { *sample = static_cast<float>(value); }

inline double ValueOf(Packed24 sample) {
  // The bytes fill the top of the word, so that the shift back brings the sign down with it: FF FF
  // FF becomes 0xFFFFFF00, then -1.
  const uint32_t high = static_cast<uint32_t>(sample.bytes[0]) << 8 |
                        static_cast<uint32_t>(sample.bytes[1]) << 16 |
                        static_cast<uint32_t>(sample.bytes[2]) << 24;
  return static_cast<int32_t>(high) >> 8;
}
inline void SetValue(double value, Packed24* sample) {
  const auto clipped = static_cast<int32_t>(std::clamp(std::lrint(value), -0x800000L, 0x7FFFFFL));
  // On a little-endian machine the first three bytes are the low ones; the fourth only repeats the
  // sign.
  std::memcpy(sample->bytes, &clipped, sizeof(sample->bytes));
}

}  // namespace sound
