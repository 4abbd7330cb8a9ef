// From mono samples at 5,512 Hz to one hash for each hop.
#pragma once

#include <span>
#include <vector>

#include "playcore/tools/fingerprints/complex_fft.h"
#include "playcore/tools/fingerprints/sliding_frame.h"

namespace playcore {

// Each band is a semitone wide. A bit of the hash tells whether the energy of a band, less
// that of the band two higher, has risen since two hops before; the lowest band has the
// highest bit.
class BandEnergyAnalyzer {
 public:
  static constexpr int kSampleRate = 5512;

  BandEnergyAnalyzer();

  // Begins another recording.
  void Reset();
  // The hashes of the hops that these samples complete.
  std::vector<uint32_t> Process(std::span<const int16_t> samples);

 private:
  static constexpr int kFrameSize = ComplexFft::kSize;
  static constexpr int kBands = 34;
  using Frames = SlidingFrame<kFrameSize, 64>;
  using Row = std::array<double, kBands>;  // each band's share of the energy of all

  Row MeasureBands(const Frames::Frame& frame) const;
  static uint32_t Hash(const Row& now, const Row& before);

  const ComplexFft fft_;
  std::array<double, kFrameSize> window_;
  std::array<int, kBands + 1> edges_;  // in bins
  Frames frames_;
  std::array<Row, 2> history_{};  // the older one first
};

}  // namespace playcore
