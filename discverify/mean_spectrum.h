// The spectrum of a stretch of sound, averaged over its frames, and how steeply it falls.
#pragma once

#include <array>
#include <span>

namespace discverify {

inline constexpr int kFrameSize = 1024;
inline constexpr int kBins = kFrameSize / 2;
using BinValues = std::array<double, kBins>;

// The mean of 20 log10 of each bin's *power*: all levels and thresholds here are twice
// their value in decibels. It needs one frame at least.
BinValues MeasureLevels(std::span<const float> samples);

struct MeanSpectrum {
  explicit MeanSpectrum(const BinValues& levels);

  BinValues level;
  BinValues slope;  // how far the level falls over the next six bins
};

}  // namespace discverify
