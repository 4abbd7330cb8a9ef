// Convolves a stereo signal with an impulse response for each channel, in
// blocks of 4096 frames.
//
// One thread at a time.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "dsp/engine/convolver/uniform_partition_convolver.h"

namespace dsp {

class StereoConvolver {
 public:
  static constexpr int kBlock = 4096;

  // Left and right, of kBlock; both may be the same one, or null for none.
  using Responses = std::array<std::shared_ptr<const PartitionedResponse>, 2>;

  // Forgets the signal. std::bad_alloc leaves no responses.
  void Load(const Responses& responses);
  bool loaded() const { return channels_[0] && channels_[1]; }

  void Reset();

  // kBlock interleaved frames in place. Without responses they stay as they are.
  void Process(float* frames);

 private:
  std::array<std::optional<UniformPartitionConvolver>, 2> channels_;
  std::vector<float> samples_ = std::vector<float>(kBlock);  // one channel's block
};

}  // namespace dsp
