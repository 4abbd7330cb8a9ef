// Turns frames of sound into one power spectrum for each channel.
#pragma once

#include <optional>
#include <vector>

#include "common/real_fft.h"
#include "playcore/audio/asp_buffer.h"

namespace playcore {

// Belongs to one thread.
class SpectrumAnalyzer {
 public:
  // Half as many values as the frame has samples of a channel; the frame isn't
  // empty.
  void Compute(const ASPBuffer::Frame& frame);

  // Valid until the next Compute.
  const float** bands() { return bands_.data(); }
  int channels() const { return static_cast<int>(bands_.size()); }
  int bins() const { return static_cast<int>(window_.size()) / 2; }

 private:
  void SetLength(int length);

  std::optional<zenmo::RealFft> fft_;
  std::vector<float> window_;
  std::vector<float> samples_;  // of all channels
  std::vector<float> signal_;   // of one
  zenmo::Spectrum spectrum_{0};
  std::vector<std::vector<float>> powers_;  // of each channel
  std::vector<const float*> bands_;
};

}  // namespace playcore
