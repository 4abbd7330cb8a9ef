/*
 * Convolves a block with the taps, keeping the end of the input so that the next block continues
 * without a seam.
 */
#include "dsp/engine/filters/block_fir_filter.h"

#include <algorithm>

namespace dsp {

BlockFirFilter::BlockFirFilter(std::vector<float> taps)
    : taps_(std::move(taps)), input_(taps_.size() - 1 + kBlock) {}

void BlockFirFilter::Process(float* __restrict block) {
  size_t past = taps_.size() - 1;
  std::copy_n(block, kBlock, input_.begin() + past);
  std::fill_n(block, kBlock, 0.0f);
  for (size_t k = 0; k < taps_.size(); ++k) {
    const float tap = taps_[k];
    // Points at the input delayed by k samples. With 3 taps, past is 2 and the last tap starts
    // reading at input_[0].
    const float* x = input_.data() + past - k;
    for (int n = 0; n < kBlock; ++n) block[n] += tap * x[n];
  }
  std::copy(input_.end() - past, input_.end(), input_.begin());
}

}  // namespace dsp
