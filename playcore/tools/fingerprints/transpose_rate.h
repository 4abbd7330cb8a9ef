// Lowers the sample rate of one block of mono sound, with SoundTouch's rate transposer and
// its anti-alias filter.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace playcore {

// As many samples as last as long as the input, rounded down. At the same rate they are
// copied.
std::vector<int16_t> TransposeRate(std::span<const int16_t> samples, int from_rate, int to_rate);

}  // namespace playcore
