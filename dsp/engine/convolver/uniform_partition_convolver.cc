/*
 * Convolves by overlap-add in the frequency domain. The response becomes one spectrum per
 * partition; each input block is transformed once, multiplied by all of them and added to a ring
 * of sums, one for each block in which a product falls due. One inverse transform per block then
 * gives the output and a tail for the next.
 */
#include "dsp/engine/convolver/uniform_partition_convolver.h"

#include <algorithm>
#include <utility>

namespace dsp {

using zenmo::Spectrum;

namespace {

// The sum must not share memory with x or h, as __restrict promises.
void MultiplyAdd(const Spectrum& x, const Spectrum& h, Spectrum* sum) {
  const float* __restrict xr = x.real.data();
  const float* __restrict xi = x.imaginary.data();
  const float* __restrict hr = h.real.data();
  const float* __restrict hi = h.imaginary.data();
  float* __restrict sr = sum->real.data();
  float* __restrict si = sum->imaginary.data();
  const size_t bins = x.real.size();
  for (size_t k = 0; k < bins; ++k) {
    sr[k] += xr[k] * hr[k] - xi[k] * hi[k];
    si[k] += xi[k] * hr[k] + xr[k] * hi[k];
  }
}

}  // namespace

PartitionedResponse::PartitionedResponse(std::span<const float> impulse, int block, float gain)
    : block(block) {
  const float scale = gain / block;  // undoes the inverse transform's factor
  zenmo::RealFft fft(2 * block);
  std::vector<float> time(2 * block);
  for (size_t start = 0; start < impulse.size(); start += block) {
    // 10000 samples in blocks of 4096 give parts of 4096, 4096 and 1808. The zeros behind each
    // part make room for the product's full length, which would otherwise wrap round onto its
    // start.
    std::span part = impulse.subspan(start, std::min<size_t>(block, impulse.size() - start));
    std::fill(time.begin(), time.end(), 0.0f);
    std::transform(part.begin(), part.end(), time.begin(),
                   [scale](float sample) { return sample * scale; });
    fft.Forward(time.data(), &partitions.emplace_back(2 * block));
  }
}

UniformPartitionConvolver::UniformPartitionConvolver(
    std::shared_ptr<const PartitionedResponse> response)
    : response_(std::move(response)),
      sums_(response_->partitions.size() + 1, Spectrum(2 * block_)) {}

void UniformPartitionConvolver::Process(const float* input, float* output) {
  std::copy_n(input, block_, time_.begin());
  std::fill(time_.begin() + block_, time_.end(), 0.0f);
  fft_.Forward(time_.data(), &input_);
  for (size_t i = 0; i < response_->partitions.size(); ++i) {
    // Partition i starts i blocks into the response, so its product is due i blocks from now. With
    // 3 partitions and 4 sums, now_ = 3 fills sums 3, 0 and 1.
    MultiplyAdd(input_, response_->partitions[i], &sums_[(now_ + i) % sums_.size()]);
  }

  fft_.Inverse(sums_[now_], time_.data());
  // Cleared once it is used, since the slot comes round again for a later block.
  sums_[now_].Clear();
  now_ = (now_ + 1) % sums_.size();

  for (int i = 0; i < block_; ++i) output[i] = time_[i] + tail_[i];
  std::copy(time_.begin() + block_, time_.end(), tail_.begin());
}

void UniformPartitionConvolver::Reset() {
  now_ = 0;
  for (Spectrum& sum : sums_) sum.Clear();
  std::fill(tail_.begin(), tail_.end(), 0.0f);
}

}  // namespace dsp
