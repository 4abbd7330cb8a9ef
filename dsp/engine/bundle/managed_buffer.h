// Lets callers hand in blocks of any length while the stages work on multiples
// of 16 frames, at a constant delay of 16 frames.
//
// Between calls it holds 16 frames: the oldest have been processed and wait for
// room in the caller's output, the rest wait to be processed.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "dsp/engine/bundle/bundle_memory.h"

namespace dsp {

class ManagedBuffer {
 public:
  static constexpr int kDelay = 16;

  // `block` is a multiple of 16.
  ManagedBuffer(BundleMemory& memory, int block)
      : block_(block), work_(memory.scratch.Take<int16_t>(2 * (block + kDelay))) {}

  // Stereo; input and output may be the same. Calls `process(samples, frames)`
  // for each block.
  template <class Process>
  void Run(const int16_t* input, int16_t* output, int frames, Process process) {
    while (frames > 0) {
      int taken = std::min(frames, block_ - (kDelay - ready_));
      std::copy(held_.begin(), held_.end(), work_);
      std::copy_n(input, 2 * taken, work_ + held_.size());

      int whole = (kDelay - ready_ + taken) / kDelay * kDelay;
      process(work_ + 2 * ready_, whole);

      std::copy_n(work_, 2 * taken, output);
      std::copy_n(work_ + 2 * taken, held_.size(), held_.begin());
      ready_ += whole - taken;
      input += 2 * taken;
      output += 2 * taken;
      frames -= taken;
    }
  }

 private:
  int block_;
  int16_t* work_;
  std::array<int16_t, 2 * kDelay> held_{};
  int ready_ = 0;  // how many of the frames held have been processed
};

}  // namespace dsp
