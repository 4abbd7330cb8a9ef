/*
 * Copies incoming PCM into blocks that can outlive the caller's buffer and cross threads, and
 * converts their rate with one resampler that is kept from block to block, so that its state
 * carries over.
 */
#include "playcore/audio/singing/recorders/stereo_block.h"

namespace playcore {

std::shared_ptr<StereoBlock> StereoBlock::Copy(const void* pcm, int frames, int bytes_per_sample,
                                               int channels, int sample_rate) {
  if (!pcm || frames <= 0 || bytes_per_sample != kBits / 8 || channels != kChannels ||
      sample_rate <= 0) {
    return nullptr;
  }
  const auto* samples = static_cast<const int16_t*>(pcm);
  return std::make_shared<StereoBlock>(
      StereoBlock{{samples, samples + int64_t{frames} * kChannels}, sample_rate});
}

// The result points into `block` or into output_, so it must be used before the block goes and
// before the next call.
std::span<const int16_t> BlockResampler::Convert(const StereoBlock& block) {
  if (block.sample_rate == output_rate_) return block.samples;
  if (!resampler_) resampler_.emplace(StereoBlock::kChannels);
  resampler_->SetRates(block.sample_rate, output_rate_);
  const int capacity = resampler_->OutputCapacity(block.frames());
  int16_t* output = output_.Reserve(int64_t{capacity} * StereoBlock::kChannels);
  int produced = 0;
  if (!resampler_->ProcessInt16(block.samples.data(), block.frames(), output, capacity,
                                &produced)) {
    return block.samples;
  }
  return {output, static_cast<size_t>(produced) * StereoBlock::kChannels};
}

}  // namespace playcore
