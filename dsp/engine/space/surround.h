// Widens a stereo signal by letting the right channel come later than the
// left, by up to 1152 samples.
//
// Works in blocks of 1024 frames. Setters that change a value forget the
// signal. One thread at a time.
#pragma once

#include <cstdint>
#include <vector>

#include "dsp/engine/block_queue.h"
#include "dsp/engine/dynamics/peak_limiter.h"
#include "dsp/engine/filters/block_fir_filter.h"

namespace dsp {

class Surround {
 public:
  Surround() { Reset(); }

  // 0 (together) to 1 (1152 samples apart, whatever the rate).
  void SetLevel(float level);
  void SetSampleRate(int rate);
  // Anything but stereo passes unchanged.
  void SetChannels(int channels);
  void Reset();

  // In place. The number of frames written: `frames`, or 0 while too few are
  // ready, and then the samples stay as they are.
  int Process(float* samples, int frames);
  int Process(int16_t* samples, int frames);

 private:
  static BlockFirFilter DesignFilter(int rate);
  void Widen(float* block);

  int rate_ = 44100;
  int channels_ = 2;
  int delay_ = 0;
  BlockQueue queue_{2, BlockFirFilter::kBlock};
  SampleFifo right_{1};  // what the right channel is behind
  BlockFirFilter filters_[2] = {DesignFilter(rate_), DesignFilter(rate_)};
  PeakLimiter limiters_[2] = {PeakLimiter(PeakLimiter::kFine), PeakLimiter(PeakLimiter::kFine)};
  std::vector<float> conversion_;
};

}  // namespace dsp
