// Convolves one channel with a long impulse response, block by block and
// without latency beyond the block: the response is cut into partitions of a
// block's length, whose spectra multiply the block's own.
//
// Allocates only when it is made. One thread at a time.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "common/real_fft.h"

namespace dsp {

// The partitions' spectra, which never change: any number of convolvers share them.
struct PartitionedResponse {
  // `block` is a power of two. What is convolved with it is scaled by `gain`.
  PartitionedResponse(std::span<const float> impulse, int block, float gain);
  bool operator==(const PartitionedResponse&) const = default;

  int block;
  std::vector<zenmo::Spectrum> partitions;
};

class UniformPartitionConvolver {
 public:
  explicit UniformPartitionConvolver(std::shared_ptr<const PartitionedResponse> response);

  // Convolves a block of samples; both may be the same array.
  void Process(const float* input, float* output);

  // Forgets the signal and keeps the response.
  void Reset();

 private:
  const std::shared_ptr<const PartitionedResponse> response_;
  const int block_ = response_->block;
  zenmo::RealFft fft_{2 * block_};
  // What is due now, in one block, ... and in as many as there are partitions.
  std::vector<zenmo::Spectrum> sums_;
  size_t now_ = 0;
  zenmo::Spectrum input_{2 * block_};
  std::vector<float> time_ = std::vector<float>(2 * block_);
  std::vector<float> tail_ = std::vector<float>(block_);  // what the last block rings on with
};

}  // namespace dsp
