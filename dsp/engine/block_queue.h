// Lets an effect work in blocks of its own, whatever number of frames its callers
// hand in.
//
// No frame is lost: of all that came in, what hasn't come out waits here. One thread
// at a time.
#pragma once

#include "dsp/engine/sample_fifo.h"

namespace dsp {

class BlockQueue {
 public:
  BlockQueue(int channels, int block) : block_(block), input_(channels), output_(channels) {}

  // Takes the frames in and calls `work(float* block)` for each whole block that there is
  // now, which it changes in place. False, and nothing changes, without memory for them.
  template <class Sample, class Work>
  bool Push(const Sample* samples, int frames, Work work) {
    if (!input_.Push(samples, frames)) return false;
    while (input_.frames() >= block_) {
      work(input_.data());
      output_.Push(input_.data(), block_);
      input_.Drop(block_);
    }
    return true;
  }

  // `frames`, or 0 while fewer have been worked on; the samples then stay as they are.
  template <class Sample>
  int Pop(Sample* samples, int frames) {
    return output_.Pop(samples, frames);
  }

  // Both in place, which is all that most effects need. Without memory the frames pass
  // unchanged.
  template <class Sample, class Work>
  int Process(Sample* samples, int frames, Work work) {
    return Push(samples, frames, work) ? Pop(samples, frames) : frames;
  }

  // For an effect that is off: the frames follow those that wait, and nobody works on them.
  template <class Sample>
  int Pass(Sample* samples, int frames) {
    if (input_.frames() + output_.frames() == 0) return frames;
    output_.Push(input_.data(), input_.frames());
    input_.Clear();
    output_.Push(samples, frames);
    return output_.Pop(samples, frames);
  }

  // How many frames a pop can have.
  int ready() const { return output_.frames(); }
  void Clear() {
    input_.Clear();
    output_.Clear();
  }

 private:
  int block_;
  SampleFifo input_;
  SampleFifo output_;
};

}  // namespace dsp
