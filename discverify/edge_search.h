// Looks for the sharp edge that a low-pass leaves in a spectrum: a peak of the slope that
// stands alone.
#pragma once

#include <optional>

#include "discverify/mean_spectrum.h"

namespace discverify {

// The cut-off bin of sound that isn't cut off. Edges lie below it.
inline constexpr int kFullBandwidthBin = 507;
// Above it the search would begin in bin 0.
inline constexpr int kHighestRate = 1'536'000;

// The lowest such bin from 1,500 Hz on.
std::optional<int> FindEdge(const MeanSpectrum& spectrum, int sample_rate);

}  // namespace discverify
