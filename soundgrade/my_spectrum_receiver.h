// Turns a song's spectra into its cut-off frequency.
#pragma once

#include <vector>

#include "common/unknown.h"
#include "soundgrade/zmplayer/include/zmplayer.h"

namespace soundgrade {

// Each 20 spectra give one value: the highest frequency at which their maxima take a step.
// One thread uses it.
class MySpectrumReceiver : public zenmo::Implements<IAudioSpectrumReceiver> {
 public:
  explicit MySpectrumReceiver(int sample_rate) : sample_rate_(sample_rate) {}

  // Refuses a spectrum of fewer than two bins, and one with more than the first had.
  bool OnSpectrum(IAudioSpectrum* spectrum) override;

  // In Hz: the mean of all values but the last 11, where the song fades out; else 0.
  int AverageCutoff() const;

 private:
  int FindCutoff(int bins) const;

  const int sample_rate_;
  int64_t spectra_ = 0;
  std::vector<int> maxima_;  // of each bin's magnitude since the last value, at least 1
  std::vector<int> cutoffs_;
};

}  // namespace soundgrade
