#include "discverify/floor_search.h"

#include <algorithm>
#include <numeric>

namespace discverify {
namespace {

constexpr int kTopBins = 20;
constexpr int kLowestBin = 50;

// The steepest bin within 60 of `centre`, if it is steep enough and the 60 below it have
// neither a like drop nor, close by, a rise.
std::optional<int> FindLoneDrop(const BinValues& slope, int centre) {
  float steepest = 0;
  int found = 0;
  for (int bin = std::max(centre - 60, 0); bin < std::min(centre + 60, kBins); ++bin) {
    if (slope[bin] > steepest) {
      steepest = static_cast<float>(slope[bin]);
      found = bin;
    }
  }
  if (steepest <= 5 || found <= kLowestBin) return std::nullopt;
  for (int bin = std::max(found - 59, 0); bin <= found; ++bin) {
    const bool is_close = found - bin < 25;
    if (is_close ? slope[bin] < -0.65 * slope[found] : slope[bin] > 0.6 * slope[found]) {
      return std::nullopt;
    }
  }
  return found;
}

}  // namespace

std::optional<int> FindStartOfFloor(const MeanSpectrum& spectrum) {
  const BinValues& level = spectrum.level;
  const float floor = std::accumulate(level.end() - kTopBins, level.end(), 0.0f) / kTopBins;
  if (floor >= -100) return std::nullopt;
  const auto first = std::find_if(level.begin() + kLowestBin, level.end(),
                                  [floor](double value) { return value < floor + 2.0; });
  if (first == level.end()) return std::nullopt;

  const int bin = static_cast<int>(first - level.begin());
  if (const std::optional<int> drop = FindLoneDrop(spectrum.slope, bin)) return drop;
  // A gentle fall: the lower the floor, the earlier the content has ended.
  if (*first < -140) return bin - 15;
  if (*first < -125 && bin > 350) return bin - 10;
  return std::nullopt;
}

}  // namespace discverify
