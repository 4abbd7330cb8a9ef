// Evens out loudness: a gain that follows it, and a limiter behind.
//
// Works in blocks of 512 frames of one or two channels; other layouts pass
// unchanged. One thread at a time.
#pragma once

#include <cstdint>
#include <vector>

#include "dsp/engine/block_queue.h"
#include "dsp/engine/dynamics/auto_gain_control.h"
#include "dsp/engine/dynamics/peak_limiter.h"

namespace dsp {

class SmartVolume {
 public:
  // These three act at once and reset nothing.
  void SetRatio(float ratio) { gain_.SetRatio(ratio); }
  void SetGain(float gain) { gain_.SetGain(gain); }
  void SetMaxGain(float gain) { gain_.SetMaximumGain(gain); }

  // These two reset when the value differs.
  void SetSampleRate(int rate);
  void SetChannels(int channels);

  void Reset();

  // In place. The number of frames written: `frames`, or 0 while too few are
  // ready, and then the samples stay as they are.
  int Process(float* samples, int frames);
  int Process(int16_t* samples, int frames);

 private:
  static constexpr int kBlock = 512;

  bool Usable() const { return channels_ == 1 || channels_ == 2; }

  int rate_ = 44100;
  int channels_ = 2;
  BasicAutoGainControl<double> gain_;
  PeakLimiter limiters_[2] = {PeakLimiter(PeakLimiter::kFine), PeakLimiter(PeakLimiter::kFine)};
  BlockQueue queue_{2, kBlock};
  std::vector<float> conversion_;
};

}  // namespace dsp
