// Adds a dynamic boost of the lowest octaves to stereo audio, then a tone
// curve if wanted, then a limiter.
//
// Works in blocks of 1024 frames: a call that finds too few frames ready
// answers 0 and leaves the caller's samples as they are. Up to 48000 Hz the
// boost runs in 16 bits and follows the peaks; above it is a plain low-pass
// that is mixed in.
//
// One thread at a time; its owner sees to that.
#pragma once

#include <array>

#include "dsp/engine/bass/bass_tone_curve.h"
#include "dsp/engine/block_queue.h"
#include "dsp/engine/bundle/owned_bundle.h"
#include "dsp/engine/dynamics/auto_gain_control.h"
#include "dsp/engine/dynamics/peak_limiter.h"
#include "dsp/engine/filters/biquad_filter.h"

namespace dsp {

class BassEnhancer {
 public:
  // How the signal beside the boost is scaled: by 1 - level, or by a gain that
  // follows loudness.
  enum Mode { kFixedGain, kFollowLoudness };

  // For 44100 Hz, all switched off. Throws std::bad_alloc.
  BassEnhancer();

  // Drops the frames that wait. False, and nothing changes, unless it is stereo of
  // at least 44100 Hz.
  bool Configure(int rate, int channels);
  // Lets the boosted band fall silent before another place in the stream. The
  // boost, which takes seconds to grow, stays.
  void RingOut();

  void Enable(bool on) { enabled_ = on; }
  void SetToneCurve(bool on) { tone_curve_on_ = on; }
  void SetMode(int mode) { mode_ = mode; }
  void SetLevel(float level);
  // 0, 1 or 2: 55, 66 or 78 Hz.
  void SetCentreFrequency(int index);

  // In place. The number of frames written: `frames` or 0.
  int Process(float* samples, int frames);

 private:
  static constexpr int kBlock = 1024;

  void SendConfig();
  void DesignLowPass();

  void EnhanceBass(float* block);
  void MixInLowPass(float* block, float dry_gain);

  bool enabled_ = false;
  bool tone_curve_on_ = false;
  int mode_ = kFixedGain;
  int rate_ = 44100;
  float level_ = 0;
  int centre_index_ = 1;

  BlockQueue queue_{2, kBlock};
  AutoGainControl loudness_gain_;
  OwnedBundle bundle_{{.max_block = kBlock}};
  BiquadFilter<float> low_pass_;
  std::array<BassToneCurve, 2> tone_curves_;
  std::array<PeakLimiter, 2> limiters_;
};

}  // namespace dsp
