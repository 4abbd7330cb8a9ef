// Convolves stereo audio with an impulse response out of a sound file or out
// of memory, at whatever rate that was made for. This is the convolver; its
// loader is dsp/plugins/orvex_ir.h.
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

#include "dsp/engine/convolver/stereo_convolver.h"
#include "dsp/engine/dynamics/peak_limiter.h"
#include "dsp/engine/sample_fifo.h"

namespace dsp {

class COrvexIR {
 public:
  // Longer files are refused: 95 seconds at 44100 Hz.
  static constexpr int kMaxFileFrames = 1 << 22;

  // Interleaved finite samples of one or two channels, at least 2 frames. Null samples
  // take the response away, which is a success. A failed load takes it away too.
  bool SetKernel(const float* samples, int frames, int channels);
  // A file of one or two channels and at least 16 frames, by its UTF-8 path. An
  // empty path takes the response away.
  bool LoadKernelFile(const std::string& path);

  // Forgets the signal and keeps the response.
  void Reset();

  // The number of frames written over the samples: `frames` or 0.
  int Process(float* samples, int frames);
  // The same with a limiter behind it, which adds a delay of 255 samples.
  int Process(int16_t* samples, int frames);

 private:
  void Clear();
  bool LoadKernel(std::span<const float> samples, int channels);
  template <class Sample>
  int ProcessBlocks(Sample* samples, int frames, bool limit);

  SampleFifo input_{2, 2 * StereoConvolver::kBlock};
  SampleFifo output_{2, 2 * StereoConvolver::kBlock};
  StereoConvolver convolver_;
  PeakLimiter limiters_[2] = {PeakLimiter(PeakLimiter::kCoarse, 1.0f),
                              PeakLimiter(PeakLimiter::kCoarse, 1.0f)};
};

}  // namespace dsp
