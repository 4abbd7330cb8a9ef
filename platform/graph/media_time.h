// Times in media: positions and durations count units of 100 ns.
#pragma once

#include <cstdint>

using REFERENCE_TIME = int64_t;

inline constexpr REFERENCE_TIME kUnitsPerSecond = 10'000'000;

// Of a medium that doesn't tell how long it is.
inline constexpr REFERENCE_TIME kUnknownDuration = INT64_MAX;

// Further than any song goes. Times from outside are held within it, on both sides
// of 0, so that they can be added up.
inline constexpr REFERENCE_TIME kLargestTime = INT64_MAX / 4;
