// Convolves a stereo signal with an impulse response for each channel, in
// blocks of 4096 frames.
//
// One thread at a time.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "dsp/engine/convolver/uniform_partition_convolver.h"

namespace dsp {

class StereoConvolver {
 public:
  static constexpr int kBlock = 4096;

  // Replaces the responses and forgets the signal. False, and no response
  // afterwards, when one is empty; std::bad_alloc leaves none either.
  bool Load(std::span<const float> left, std::span<const float> right, float gain);
  void Unload() { channels_[0].reset(), channels_[1].reset(); }
  bool loaded() const { return channels_[0] && channels_[1]; }

  void Reset();

  // kBlock interleaved frames in place. Without responses they stay as they are.
  void Process(float* frames);

 private:
  std::array<std::optional<UniformPartitionConvolver>, 2> channels_;
  std::vector<float> samples_ = std::vector<float>(kBlock);  // one channel's block
};

}  // namespace dsp
