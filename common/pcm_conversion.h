// Blocks of PCM samples from one width to another.
//
// 8 bits are unsigned with silence at 128; 16, 24 (packed) and 32 bits are
// signed, low byte first; 32 bits may also be a float of full scale 1.
#pragma once

#include <cstdint>

namespace zenmo {

bool IsSupportedSampleBits(int bits);  // 8, 16, 24 and 32

// `count` counts the samples of all channels. The flags matter for 32 bits
// only. Source and destination may be the same block. Returns count, -1 for a null
// pointer or a negative count, -2 for another width.
int ConvertPcmSamples(const void* source, int count, int source_bits, bool source_float,
                      void* destination, int destination_bits, bool destination_float);

int ReadPcm24Sample(const uint8_t* sample);
void WritePcm24Sample(int value, uint8_t* sample);
// Adds two samples and takes off a part that keeps the sum within bounds.
void MixPcm24(const uint8_t* a, const uint8_t* b, uint8_t* out);

}  // namespace zenmo
