/*
 * Cuts samples into overlapping frames, windows and transforms each, and gives its powers to two
 * landmark finders, one for the even bins and one for the odd. Both append to the caller's list.
 */
#include "playcore/tools/fingerprints/landmark_analyzer.h"

#include <cmath>
#include <numbers>

namespace playcore {

// A Hann window without the zeros at its ends.
LandmarkAnalyzer::LandmarkAnalyzer() {
  for (int k = 0; k < kFrameSize; ++k) {
    window_[k] = (1 - std::cos(2 * std::numbers::pi * (k + 1) / (kFrameSize + 1))) / 2;
  }
}

void LandmarkAnalyzer::Reset() {
  frames_.Clear();
  sub_bands_.fill(LandmarkFinder());
}

void LandmarkAnalyzer::Process(std::span<const int16_t> samples,
                               std::vector<FingerprintRecord>* records) {
  frames_.Append(samples, [&](const Frames::Frame& frame) { Analyze(frame, records); });
}

void LandmarkAnalyzer::Analyze(const Frames::Frame& frame,
                               std::vector<FingerprintRecord>* records) {
  FixedPointSplitRadixFft::Values real, imaginary{};
  for (int k = 0; k < kFrameSize; ++k) real[k] = static_cast<int32_t>(frame[k] * window_[k]);
  fft_.Transform(&real, &imaginary);

  for (int band = 0; band < 2; ++band) {
    LandmarkFinder::Row row;
    // The two bands share the bins 0 to 1023; for real input those above 1024 only mirror the ones
    // below.
    for (int bin = 0; bin < LandmarkFinder::kBins; ++bin) {
      const double re = real[2 * bin + band], im = imaginary[2 * bin + band];
      // 2^-30 is the square of 2^-15, so the power is that of samples between -1 and 1.
      row[bin] = (re * re + im * im) * 0x1p-30;
    }
    sub_bands_[band].AddRow(row, records);
  }
}

}  // namespace playcore
