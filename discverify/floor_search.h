// For a spectrum without a sharp edge: where it sinks into a very low noise floor.
#pragma once

#include <optional>

#include "discverify/mean_spectrum.h"

namespace discverify {

// Nothing when there is sound up to the top, or the floor isn't low enough to tell.
std::optional<int> FindStartOfFloor(const MeanSpectrum& spectrum);

}  // namespace discverify
