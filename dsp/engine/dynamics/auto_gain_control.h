// A gain that follows loudness: it measures each block through a band-pass
// around 2200 Hz and compresses the level towards -23 dB by a ratio.
//
// After a restart the correction fades in over 100 blocks. One or two
// interleaved channels.
#pragma once

#include <array>

#include "dsp/engine/filters/biquad_filter.h"

namespace dsp {

// `Real` is what it measures and reckons in; the samples are floats.
template <class Real>
class BasicAutoGainControl {
 public:
  static constexpr int kMaxChannels = 2;

  BasicAutoGainControl() { Restart(); }

  // Restarts when the rate differs.
  void SetRate(int rate) {
    if (rate == rate_) return;
    rate_ = rate;
    Restart();
  }
  void SetRatio(float ratio) { slope_ = 1 / (Real(ratio) + 1); }
  void SetGain(float gain) { gain_ = gain; }
  void SetMaximumGain(float gain) { maximum_gain_ = gain; }

  void Restart();

  // In place.
  void Process(float* samples, int frames, int channels);

 private:
  struct Channel {
    BiquadFilter<Real> measure;
    Real gain = 1;
  };

  // The factor that brings the block's loudness to where it should be.
  Real Correction(const float* samples, int frames, int channels);

  int rate_ = 44100;
  int blocks_since_restart_ = 0;  // counts to 100
  Real slope_ = 0.5;              // what a change in level leaves of itself
  Real gain_ = 1;
  Real maximum_gain_ = 1;
  std::array<Channel, kMaxChannels> channels_;
};

using AutoGainControl = BasicAutoGainControl<float>;

}  // namespace dsp
