/*
 * Maps each converter onto ConvertPcmSamples, with 32-bit floats on one side and integers of the
 * given depth on the other. The two general functions answer whether all `count` samples were
 * converted; those named after a depth call them with it fixed and drop the answer.
 */
#include "dsp/plugins/sample_converters.h"

#include "common/pcm_conversion.h"

namespace dsp {

bool ConvertToFloat(const void* in, int bits, float* out, int count) {
  // The flag after each depth tells whether that side is floating point.
  return zenmo::ConvertPcmSamples(in, count, bits, false, out, 32, true) == count;
}

bool ConvertFromFloat(const float* in, void* out, int bits, int count) {
  return zenmo::ConvertPcmSamples(in, count, 32, true, out, bits, false) == count;
}

void ConvertU8ToFloat(const void* in, float* out, int count) { ConvertToFloat(in, 8, out, count); }
void ConvertS16ToFloat(const void* in, float* out, int count) {
  ConvertToFloat(in, 16, out, count);
}
void ConvertS24ToFloat(const void* in, float* out, int count) {
  ConvertToFloat(in, 24, out, count);
}
void ConvertS32ToFloat(const void* in, float* out, int count) {
  ConvertToFloat(in, 32, out, count);
}

void ConvertFloatToU8(const float* in, void* out, int count) {
  ConvertFromFloat(in, out, 8, count);
}
void ConvertFloatToS16(const float* in, void* out, int count) {
  ConvertFromFloat(in, out, 16, count);
}
void ConvertFloatToS24(const float* in, void* out, int count) {
  ConvertFromFloat(in, out, 24, count);
}
void ConvertFloatToS32(const float* in, void* out, int count) {
  ConvertFromFloat(in, out, 32, count);
}

}  // namespace dsp
