// Decibels as Q15 gains of the soft mixer.
#pragma once

#include <cstdint>

namespace dsp {

// Whole decibels from -96 to 0, by halving in steps of 6 dB.
int32_t VolumeGain(int decibels);

// Sixteenths of a decibel. Nothing at -96 dB, the largest number from 96 dB on.
int32_t FineGain(int sixteenths);

}  // namespace dsp
