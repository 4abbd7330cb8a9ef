// The last blocks of a stream, oldest first. One thread at a time.
//
// Someone may still read an array that its block has outgrown or lost: it waits
// for another block to need it, and is freed by Clear and at the end only.
#pragma once

#include <cstddef>
#include <limits>
#include <vector>

namespace dsp {

struct PCMBlock {
  std::vector<float> samples;  // interleaved, with room to spare at the end
  int channels = 0;
  int frames = 0;
  int gap_frames = 0;  // lost just before this block
  // Of channel 0.
  float peak_maximum = std::numeric_limits<float>::lowest();
  float peak_minimum = std::numeric_limits<float>::max();
};

class PCMBlockRing {
 public:
  // Replaces the oldest block when there are as many as there may be.
  void Push(const float* samples, int channels, int frames, int gap_frames, bool keep_peaks);

  // Copies up to `count` samples of one channel from `offset` frames on; see
  // PCMBufferPlugin::GetSampleDatas for what it answers.
  int ReadChannel(float* out, int channel, int offset, int count) const;

  // Drops the oldest blocks that are too many. Less than 0 changes nothing.
  void Resize(int capacity);
  // Keeps the blocks for reuse.
  void Empty() { filled_ = 0; }
  // Frees them.
  void Clear();

  int capacity() const { return capacity_; }
  void set_capacity(int blocks) { capacity_ = blocks; }
  int filled() const { return filled_; }
  // Gaps included.
  int BufferedFrames() const;
  // The filled blocks, and behind them what waits to be filled again.
  std::vector<PCMBlock>& blocks() { return blocks_; }

 private:
  void MakeRoom(PCMBlock& block, size_t samples);

  std::vector<PCMBlock> blocks_;
  std::vector<std::vector<float>> spare_arrays_;
  int filled_ = 0;
  int capacity_ = 0;
};

}  // namespace dsp
