// Convolves one channel with a long impulse response, block by block and
// without latency beyond the block: the response is cut into partitions of a
// block's length, whose spectra multiply the block's own.
//
// Allocates only when it is made. One thread at a time.
#pragma once

#include <span>
#include <vector>

#include "common/real_fft.h"

namespace dsp {

class UniformPartitionConvolver {
 public:
  // `block` is a power of two. The result is scaled by `gain`.
  UniformPartitionConvolver(std::span<const float> impulse, int block, float gain);

  // Convolves `block` samples; both may be the same array.
  void Process(const float* input, float* output);

  // Forgets the signal and keeps the response.
  void Reset();

 private:
  const int block_;
  zenmo::RealFft fft_;
  std::vector<zenmo::Spectrum> partitions_;
  // What is due now, in one block, ... and in as many as there are partitions.
  std::vector<zenmo::Spectrum> sums_;
  size_t now_ = 0;
  zenmo::Spectrum input_;
  std::vector<float> time_;  // two blocks
  std::vector<float> tail_;  // what the last block rings on with
};

}  // namespace dsp
