// Convolves stereo audio with an impulse response out of a sound file or out
// of memory, at whatever rate that was made for. This is the convolver; what
// loads responses for all of them is dsp/plugins/orvex_ir.h.
//
// Works in blocks of 4096 frames: a call that finds too few frames ready
// answers 0 and leaves the caller's samples as they are. Without a response
// audio passes unchanged.
//
// One thread at a time; its owner sees to that.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "dsp/engine/block_queue.h"
#include "dsp/engine/convolver/stereo_convolver.h"
#include "dsp/engine/dynamics/peak_limiter.h"

namespace dsp {

class COrvexIR {
 public:
  // A response that any number of these share; both null for none.
  using Kernel = StereoConvolver::Responses;

  // Longer files are refused: 95 seconds at 44100 Hz.
  static constexpr int kMaxFileFrames = 1 << 22;
  // Full scale is 1. A damaged sample beyond this would drown all music in noise.
  static constexpr float kLoudestSample = 1000;

  // Interleaved samples of one or two channels, at least 2 frames. None when they are
  // refused, and without memory.
  static Kernel LoadKernel(std::span<const float> samples, int channels);
  // A file of one or two channels and at least 16 frames, by its UTF-8 path.
  static Kernel LoadKernelFile(const std::string& path);

  // Does nothing when it has that one already. The frames that wait stay.
  void SetKernel(const Kernel& kernel);

  // Forgets the signal and keeps the response.
  void Reset();

  // The number of frames written over the samples: `frames` or 0.
  int Process(float* samples, int frames);
  // The same with a limiter behind it, which adds a delay of 255 samples.
  int Process(int16_t* samples, int frames);

 private:
  Kernel kernel_;
  BlockQueue queue_{2, StereoConvolver::kBlock};
  StereoConvolver convolver_;
  PeakLimiter limiters_[2] = {PeakLimiter(PeakLimiter::kCoarse, 1.0f),
                              PeakLimiter(PeakLimiter::kCoarse, 1.0f)};
};

}  // namespace dsp
