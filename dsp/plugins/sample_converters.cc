#include "dsp/plugins/sample_converters.h"

#include <cmath>
#include <cstdint>
#include <cstring>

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

// From the end: the floats take at least as much room as what they come from.
template <class Sample>
void ToFloats(const void* in, float* out, int count) {
  const auto* bytes = static_cast<const uint8_t*>(in);
  for (int i = count - 1; i >= 0; --i) {
    Sample sample;
    std::memcpy(&sample, bytes + i * sizeof(Sample), sizeof(Sample));
    out[i] = sample.ToFloat();
  }
}

template <class Sample>
void FromFloats(const float* in, void* out, int count) {
  auto* bytes = static_cast<uint8_t*>(out);
  for (int i = 0; i < count; ++i) {
    const Sample sample = Sample::FromTop(ToS32(in[i]));
    std::memcpy(bytes + i * sizeof(Sample), &sample, sizeof(Sample));
  }
}

}  // namespace

void ConvertU8ToFloat(const void* in, float* out, int count) { ToFloats<U8>(in, out, count); }
void ConvertS16ToFloat(const void* in, float* out, int count) { ToFloats<S16>(in, out, count); }
void ConvertS24ToFloat(const void* in, float* out, int count) { ToFloats<S24>(in, out, count); }
void ConvertS32ToFloat(const void* in, float* out, int count) { ToFloats<S32>(in, out, count); }

void ConvertFloatToU8(const float* in, void* out, int count) { FromFloats<U8>(in, out, count); }
void ConvertFloatToS16(const float* in, void* out, int count) { FromFloats<S16>(in, out, count); }
void ConvertFloatToS24(const float* in, void* out, int count) { FromFloats<S24>(in, out, count); }
void ConvertFloatToS32(const float* in, void* out, int count) { FromFloats<S32>(in, out, count); }

bool ConvertToFloat(const void* in, int bits, float* out, int count) {
  switch (bits) {
    case 8: ConvertU8ToFloat(in, out, count); return true;
    case 16: ConvertS16ToFloat(in, out, count); return true;
    case 24: ConvertS24ToFloat(in, out, count); return true;
    case 32: ConvertS32ToFloat(in, out, count); return true;
  }
  return false;
}

bool ConvertFromFloat(const float* in, void* out, int bits, int count) {
  switch (bits) {
    case 8: ConvertFloatToU8(in, out, count); return true;
    case 16: ConvertFloatToS16(in, out, count); return true;
    case 24: ConvertFloatToS24(in, out, count); return true;
    case 32: ConvertFloatToS32(in, out, count); return true;
  }
  return false;
}

}  // namespace dsp
