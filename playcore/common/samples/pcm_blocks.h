// Blocks of interleaved samples into another channel count, or another width.
#pragma once

#include <cstdint>

#include "playcore/common/growing_buffer.h"

namespace playcore {

// For counts that have to cover whole frames. A `multiple` of 0 leaves the value.
constexpr uint64_t RoundUpToMultiple(uint64_t value, uint64_t multiple) {
  return multiple == 0 ? value : (value + multiple - 1) / multiple * multiple;
}

// Channels keep their places, and those without a place are dropped. A mono source
// sounds on the second channel, too; other missing channels are silent. The blocks
// don't overlap. False for a width other than 8, 16, 24 and 32 bits (integer or
// float), and for a count below 1.
bool RemapChannels(int frames, void* destination, int destination_channels, const void* source,
                   int source_channels, int bits);

// Converts into `destination`, which grows as needed and doesn't hold the source.
// Answers the bytes written: -1 for a null pointer, no bytes, a width below 8, and two
// different formats between which there is no conversion.
int ConvertPcmBuffer(const void* source, int bytes, int source_bits, bool source_float,
                     GrowingBuffer<uint8_t>* destination, int destination_bits,
                     bool destination_float);

}  // namespace playcore
