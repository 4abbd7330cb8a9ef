// Turns frames of sound into one power spectrum for each channel.
#pragma once

#include <memory>
#include <vector>

#include "playcore/audio/asp_buffer.h"
#include "playcore/audio/fft.h"

namespace playcore {

// Belongs to one thread.
class SpectrumAnalyzer {
 public:
  // Half as many values as the frame has samples; the frame isn't empty.
  void Compute(const ASPBuffer::Frame& frame);

  // Valid until the next Compute.
  const float** bands() { return bands_.data(); }
  int channels() const { return static_cast<int>(bands_.size()); }
  int bins() const { return fft_->length() / 2; }

 private:
  void SetLength(int length);

  std::unique_ptr<RealFft> fft_;
  std::vector<float> window_;
  std::vector<float> samples_, real_, imaginary_;
  std::vector<std::vector<float>> powers_;  // of each channel
  std::vector<const float*> bands_;
};

}  // namespace playcore
