// Integer samples as floats of full scale 1.0 and back: 8 bits unsigned, 16, 24
// (packed, least significant byte first) and 32 signed.
//
// Counts are samples, not frames. Both answer false and write nothing unless
// the bits per sample are 8, 16, 24 or 32.
#pragma once

namespace dsp {

bool ConvertToFloat(const void* in, int bits, float* out, int count);

// Clips at full scale; what is no number becomes silence.
bool ConvertFromFloat(const float* in, void* out, int bits, int count);

}  // namespace dsp
