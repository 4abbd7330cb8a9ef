#include "soundgrade/my_spectrum_receiver.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace soundgrade {
namespace {

constexpr int kSpectraPerValue = 20;
constexpr int kDroppedValues = 11;
constexpr double kLeastStep = 3;

// No decibels: the logarithm is the natural one.
double Level(int magnitude) { return 10 * std::log(magnitude); }

}  // namespace

bool MySpectrumReceiver::OnSpectrum(IAudioSpectrum* spectrum) {
  const int bins = spectrum->GetSize();
  if (bins < 2) return false;
  if (maxima_.empty()) maxima_.assign(bins, 1);
  if (bins > std::ssize(maxima_)) return false;

  const int* magnitudes = spectrum->GetData();
  for (int bin = 0; bin < bins; ++bin) maxima_[bin] = std::max(maxima_[bin], magnitudes[bin]);
  if (++spectra_ % kSpectraPerValue == 0) {
    cutoffs_.push_back(FindCutoff(bins));
    std::ranges::fill(maxima_, 1);
  }
  return true;
}

int MySpectrumReceiver::FindCutoff(int bins) const {
  int bin = bins - 1;  // the one above the step
  while (bin > 1 && std::abs(Level(maxima_[bin]) - Level(maxima_[bin - 1])) <= kLeastStep) --bin;
  return static_cast<int>(int64_t{sample_rate_ / 2} * bin / (bins - 1));
}

int MySpectrumReceiver::AverageCutoff() const {
  const int64_t count = std::ssize(cutoffs_) - kDroppedValues;
  if (count <= 0) return 0;
  return static_cast<int>(std::accumulate(cutoffs_.begin(), cutoffs_.begin() + count, int64_t{0}) /
                          count);
}

}  // namespace soundgrade
