// A FIR filter over one channel that works in blocks of 1024 samples.
#pragma once

#include <vector>

namespace dsp {

class BlockFirFilter {
 public:
  static constexpr int kBlock = 1024;

  // `taps` isn't empty. The filter's past is silence.
  explicit BlockFirFilter(std::vector<float> taps);

  // Replaces exactly kBlock samples.
  void Process(float* block);

 private:
  std::vector<float> taps_;
  std::vector<float> input_;  // the last taps - 1 samples, then the block
};

}  // namespace dsp
