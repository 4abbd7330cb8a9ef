// Integer samples as floats of full scale 1.0 and back: U8 is unsigned, S16, S24
// (packed, least significant byte first) and S32 are signed.
//
// Counts are samples, not frames. Both buffers may be the same one.
#pragma once

namespace dsp {

void ConvertU8ToFloat(const void* in, float* out, int count);
void ConvertS16ToFloat(const void* in, float* out, int count);
void ConvertS24ToFloat(const void* in, float* out, int count);
void ConvertS32ToFloat(const void* in, float* out, int count);

// Clip at full scale; what is no number becomes silence.
void ConvertFloatToU8(const float* in, void* out, int count);
void ConvertFloatToS16(const float* in, void* out, int count);
void ConvertFloatToS24(const float* in, void* out, int count);
void ConvertFloatToS32(const float* in, void* out, int count);

// The one for a stream of 8, 16, 24 or 32 bits per sample. For other depths they
// answer false and write nothing.
bool ConvertToFloat(const void* in, int bits, float* out, int count);
bool ConvertFromFloat(const float* in, void* out, int bits, int count);

}  // namespace dsp
