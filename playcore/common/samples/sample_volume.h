// Makes samples quieter, in place. Integers are truncated toward silence.
//
// `count` counts the samples of all channels. Widths other than 8, 16, 24 and 32
// bits stay as they are.
#pragma once

namespace playcore {

// `attenuation` is in hundredths of a decibel; 0 and above change nothing. The flag
// matters for 32 bits only.
void ApplyAttenuation(void* samples, int count, int attenuation, int bits, bool is_float);

// For integer samples. `percent` is held within 0 to 100; 0 is -100 dB.
void ApplyVolumePercent(void* samples, int count, int percent, int bits);

}  // namespace playcore
