#include "playcore/tools/fingerprints/landmark_finder.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace playcore {
namespace {

// The bins below are never peaks, yet they count as neighbours.
constexpr int kLowestBin = 20;
constexpr double kLeastPower = 0.0001;
// How much narrower the diamond gets on each side, from row to row.
constexpr int kDiamondSlope = 4;

// Where targets lie, seen from their anchor.
constexpr int kTargetRows = 24;
constexpr int kBinsBelow = 75;
constexpr int kBinsAbove = 74;

uint32_t Hash(int anchor_bin, int target_bin, int rows_apart) {
  return (255 * anchor_bin + target_bin + kBinsBelow) * 32 + rows_apart;
}

}  // namespace

void LandmarkFinder::AddRow(const Row& row, std::vector<FingerprintRecord>* records) {
  rows_[row_count_++ % rows_.size()] = row;
  if (row_count_ <= kContextRows) return;
  peaks_.push_back(FindPeaks());

  if (peaks_.size() <= kTargetRows) return;
  for (const Peak& anchor : peaks_.front()) PairWithTargets(anchor, records);
  peaks_.pop_front();
  ++time_;
}

const LandmarkFinder::Row& LandmarkFinder::RowAt(int offset) const {
  return rows_[(row_count_ + kContextRows + offset) % rows_.size()];
}

std::vector<LandmarkFinder::Peak> LandmarkFinder::FindPeaks() const {
  const Row& row = RowAt(0);
  std::vector<Peak> peaks;
  for (int bin = kLowestBin; bin < kBins; ++bin) {
    // The two nearest neighbours settle most cells.
    const bool may_be = row[bin] > kLeastPower && row[bin] >= row[bin - 1] &&
                        row[bin] >= row[std::min(bin + 1, kBins - 1)];
    if (may_be && IsPeak(bin)) peaks.push_back({bin, row[bin]});
  }
  return peaks;
}

bool LandmarkFinder::IsPeak(int bin) const {
  const double power = RowAt(0)[bin];
  for (int offset = -kContextRows; offset <= kContextRows; ++offset) {
    const Row& row = RowAt(offset);
    const int reach = kDiamondSlope * (kContextRows - std::abs(offset));
    for (int i = std::max(bin - reach, 0); i <= std::min(bin + reach, kBins - 1); ++i) {
      if (row[i] > power) return false;
    }
  }
  return true;
}

void LandmarkFinder::PairWithTargets(const Peak& anchor,
                                     std::vector<FingerprintRecord>* records) const {
  struct Target {
    double power = 0;  // 0 while there is none
    uint32_t hash = 0;
  } first, second;
  // Of equal powers the one that is met first wins: the earlier row, then the lower bin.
  for (int row = 1; row <= kTargetRows; ++row) {
    for (const Peak& peak : peaks_[row]) {
      if (peak.bin > anchor.bin + kBinsAbove) break;
      if (peak.bin < anchor.bin - kBinsBelow || peak.bin == anchor.bin) continue;
      if (peak.power > second.power) second = {peak.power, Hash(anchor.bin, peak.bin, row)};
      if (second.power > first.power) std::swap(first, second);
    }
  }
  for (const Target& target : {first, second}) {
    if (target.power > 0) records->push_back({target.hash, time_});
  }
}

}  // namespace playcore
