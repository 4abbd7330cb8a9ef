// From mono samples to landmarks, on one grid of frames.
#pragma once

#include <span>

#include "playcore/tools/fingerprints/fixed_point_split_radix_fft.h"
#include "playcore/tools/fingerprints/landmark_finder.h"
#include "playcore/tools/fingerprints/sliding_frame.h"

namespace playcore {

class LandmarkAnalyzer {
 public:
  static constexpr int kHop = 512;

  LandmarkAnalyzer();

  // Begins another recording.
  void Reset();
  // Appends the records that these samples complete, unsorted; some may come twice.
  void Process(std::span<const int16_t> samples, std::vector<FingerprintRecord>* records);

 private:
  static constexpr int kFrameSize = FixedPointSplitRadixFft::kSize;
  using Frames = SlidingFrame<kFrameSize, kHop>;

  void Analyze(const Frames::Frame& frame, std::vector<FingerprintRecord>* records);

  const FixedPointSplitRadixFft fft_;
  std::array<double, kFrameSize> window_;
  Frames frames_;
  std::array<LandmarkFinder, 2> sub_bands_;  // the even bins, and the odd ones
};

}  // namespace playcore
