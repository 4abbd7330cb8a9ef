#include "dsp/plugins/sample_converters.h"

#include <cmath>
#include <cstdint>

namespace dsp {
namespace {

struct U8 {
  uint8_t byte;
  float ToFloat() const { return (byte - 128) * 0x1p-7f; }
  static U8 FromTop(int32_t value) { return {static_cast<uint8_t>((value >> 24) + 128)}; }
};

struct S16 {
  int16_t value;
  float ToFloat() const { return value * 0x1p-15f; }
  static S16 FromTop(int32_t value) { return {static_cast<int16_t>(value >> 16)}; }
};

struct S24 {
  uint8_t low, middle;
  int8_t high;
  float ToFloat() const { return (high * 65536 + middle * 256 + low) * 0x1p-23f; }
  // Rounds toward zero, where the others round down.
  static S24 FromTop(int32_t value) {
    value /= 256;
    return {static_cast<uint8_t>(value), static_cast<uint8_t>(value >> 8),
            static_cast<int8_t>(value >> 16)};
  }
};
static_assert(sizeof(S24) == 3);

struct S32 {
  int32_t value;
  float ToFloat() const { return static_cast<float>(value) * 0x1p-31f; }
  static S32 FromTop(int32_t value) { return {value}; }
};

// A float as a 32-bit sample, whose top bits are the shorter ones.
int32_t ToS32(float sample) {
  const double scaled = sample * 0x1p31;
  if (scaled >= INT32_MAX) return INT32_MAX;
  if (scaled <= INT32_MIN) return INT32_MIN;
  return std::isnan(scaled) ? 0 : static_cast<int32_t>(std::lrint(scaled));
}

// Calls `convert` with a sample of the right type.
template <class Convert>
bool WithFormat(int bits, Convert convert) {
  switch (bits) {
    case 8: convert(U8()); return true;
    case 16: convert(S16()); return true;
    case 24: convert(S24()); return true;
    case 32: convert(S32()); return true;
  }
  return false;
}

}  // namespace

bool ConvertToFloat(const void* in, int bits, float* out, int count) {
  return WithFormat(bits, [=]<class Sample>(Sample) {
    const Sample* samples = static_cast<const Sample*>(in);
    for (int i = 0; i < count; ++i) out[i] = samples[i].ToFloat();
  });
}

bool ConvertFromFloat(const float* in, void* out, int bits, int count) {
  return WithFormat(bits, [=]<class Sample>(Sample) {
    Sample* samples = static_cast<Sample*>(out);
    for (int i = 0; i < count; ++i) samples[i] = Sample::FromTop(ToS32(in[i]));
  });
}

}  // namespace dsp
