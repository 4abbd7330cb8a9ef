/*
 * Keeps the newest blocks of a stream in a vector whose first `filled_` entries are valid, oldest
 * first, while the others wait to be filled again. Push writes behind the last valid block or over
 * the oldest, after MakeRoom has found an array for it. Arrays pass between blocks and
 * `spare_arrays_` by swap or move, so their addresses hold until Clear or the end.
 */
#include "dsp/plugins/pcm_block_ring.h"

#include <algorithm>
#include <bit>

namespace dsp {

void PCMBlockRing::Push(const float* samples, int channels, int frames, int gap_frames,
                        bool keep_peaks) {
  if (capacity_ <= 0) return;
  const bool full = filled_ >= capacity_;
  if (!full && filled_ == static_cast<int>(blocks_.size())) blocks_.emplace_back();
  PCMBlock& block = blocks_[full ? 0 : filled_];
  const int count = channels * frames;
  MakeRoom(block, count);
  std::copy_n(samples, count, block.samples.begin());
  block.channels = channels;
  block.frames = frames;
  block.gap_frames = gap_frames;
  if (keep_peaks) {
    block.peak_maximum = PCMBlock().peak_maximum;
    block.peak_minimum = PCMBlock().peak_minimum;
    for (int i = 0; i < count; i += channels) {
      block.peak_maximum = std::max(block.peak_maximum, samples[i]);
      block.peak_minimum = std::min(block.peak_minimum, samples[i]);
    }
  }
  if (full) {
    // The block just written sits at index 0 and moves behind the newest. What waits past
    // `filled_` stays where it is.
    std::rotate(blocks_.begin(), blocks_.begin() + 1, blocks_.begin() + filled_);
  } else {
    ++filled_;
  }
}

// Arrays grow to powers of two, so that those outgrown never take more than
// those in use.
void PCMBlockRing::MakeRoom(PCMBlock& block, size_t samples) {
  if (block.samples.size() >= samples) return;
  auto spare = std::find_if(spare_arrays_.begin(), spare_arrays_.end(),
                            [=](const auto& array) { return array.size() >= samples; });
  if (spare == spare_arrays_.end()) {
    spare = spare_arrays_.emplace(spare, std::bit_ceil(samples));
  }
  std::swap(block.samples, *spare);
  // A block that had no array yet leaves an empty one here, which is of no use to others.
  if (spare->empty()) spare_arrays_.erase(spare);
}

int PCMBlockRing::ReadChannel(float* out, int channel, int offset, int count) const {
  // Gaps count as buffered but hold no samples, so a read can pass here and still run short.
  if (count <= 0 || channel < 0 || BufferedFrames() < count) return 0;
  int written = 0;
  for (int n = 0; n < filled_; ++n) {
    const PCMBlock& block = blocks_[n];
    const int start = std::clamp(offset, 0, block.frames);
    // `offset` counts stored frames: 150 with blocks of 100 skips the first block and starts at
    // frame 50 of the second.
    offset -= start;
    if (channel >= block.channels) continue;
    for (int i = start; i < block.frames; ++i) {
      out[written++] = block.samples[channel + static_cast<size_t>(i) * block.channels];
      if (written == count) return count;
    }
  }
  return std::max(written - 1, 0);
}

void PCMBlockRing::Resize(int capacity) {
  if (capacity < 0) return;
  const int dropped = std::max(filled_ - capacity, 0);
  // With 5 filled and a capacity of 3, the two oldest go to the back, where the loop takes them
  // off.
  std::rotate(blocks_.begin(), blocks_.begin() + dropped, blocks_.end());
  filled_ -= dropped;
  while (static_cast<int>(blocks_.size()) > capacity) {
    spare_arrays_.push_back(std::move(blocks_.back().samples));
    blocks_.pop_back();
  }
  capacity_ = capacity;
}

void PCMBlockRing::Clear() {
  blocks_.clear();
  spare_arrays_.clear();
  filled_ = 0;
}

int PCMBlockRing::BufferedFrames() const {
  int frames = 0;
  for (int n = 0; n < filled_; ++n) frames += blocks_[n].frames + blocks_[n].gap_frames;
  return frames;
}

}  // namespace dsp
