#include "discverify/edge_search.h"

#include <algorithm>
#include <cmath>

namespace discverify {
namespace {

double BinsOf(int hertz, int sample_rate) { return 1.0 * hertz * kFrameSize / sample_rate; }

// One bin under test. What its neighbours may do is measured by its own drop.
class Candidate {
 public:
  Candidate(const MeanSpectrum& spectrum, int sample_rate, int bin)
      : level_(spectrum.level),
        slope_(spectrum.slope),
        bin_(bin),
        drop_(slope_[bin]),
        bins_1k_(static_cast<int>(BinsOf(1000, sample_rate))),
        bins_2k_(BinsOf(2000, sample_rate)),
        bins_3k_(BinsOf(3000, sample_rate)) {}

  bool IsEdge() const {
    return drop_ > 10 && IsSteepestNearby() && (IsSmoothBelow() || IsSmoothAbove()) &&
           (IsTailQuiet() || !RisesNearby());
  }

 private:
  // Within 1,000 Hz, and at least among its two neighbours.
  bool IsSteepestNearby() const {
    for (int distance = 1; distance < std::max(bins_1k_, 2); ++distance) {
      if (slope_[bin_ - distance] > drop_) return false;
      if (bin_ + distance < kBins && slope_[bin_ + distance] > drop_) return false;
    }
    return true;
  }

  // From 1,000 to 3,000 Hz below: no other large drop, and few steep bins.
  bool IsSmoothBelow() const {
    const float tolerated = drop_ > 30 ? 0.25f : drop_ < 15 ? 0.08f : 0.2f;
    const int end = std::min(static_cast<int>(bins_3k_), bin_);
    int steep = 0;
    for (int distance = bins_1k_; distance < end; ++distance) {
      const double slope = slope_[bin_ - distance];
      if (distance > 1.2 * bins_1k_ && slope > 0.5 * drop_) return false;
      if (std::abs(slope) * 4 > drop_ && ++steep > (end - bins_1k_) * tolerated) return false;
    }
    return true;
  }

  // The second chance of a large drop: the same above it, and no other large drop on either
  // side.
  bool IsSmoothAbove() const {
    if (drop_ <= 15 || bin_ <= bins_3k_ || bin_ + bins_2k_ >= kBins) return false;
    const bool has_room = static_cast<int>(bin_ + bins_3k_) <= kBins;
    const int end = static_cast<int>(has_room ? bins_3k_ : bins_2k_);
    int steep = 0;
    for (int distance = bins_1k_; distance < end; ++distance) {
      const double slope = slope_[bin_ + distance];
      if (slope > 0.5 * drop_ || slope_[bin_ - distance] > 0.5 * drop_) return false;
      if (std::abs(slope) * 5 > drop_ && ++steep > (end - bins_1k_) * 0.2f) return false;
    }
    return true;
  }

  // Next to nothing 25 to 29 bins above.
  bool IsTailQuiet() const {
    const int first = bin_ + 25;
    return first < kBins &&
           std::all_of(level_.begin() + first, level_.begin() + std::min(first + 5, kBins),
                       [](double level) { return level <= -130; });
  }

  // Then the drop is the flank of a tone or of a notch.
  bool RisesNearby() const {
    for (int distance = 1; distance < 25; ++distance) {
      if (bin_ - distance >= 0 && slope_[bin_ - distance] < -0.45 * drop_) return true;
      if (bin_ + distance < kBins && slope_[bin_ + distance] < -1.5 * drop_) return true;
    }
    return false;
  }

  const BinValues& level_;
  const BinValues& slope_;
  const int bin_;
  const double drop_;
  const int bins_1k_;  // how many bins are 1,000 Hz, and so on
  const double bins_2k_;
  const double bins_3k_;
};

}  // namespace

std::optional<int> FindEdge(const MeanSpectrum& spectrum, int sample_rate) {
  for (int bin = static_cast<int>(BinsOf(1500, sample_rate)); bin < kFullBandwidthBin; ++bin) {
    if (Candidate(spectrum, sample_rate, bin).IsEdge()) return bin;
  }
  return std::nullopt;
}

}  // namespace discverify
