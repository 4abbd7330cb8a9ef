// The engine behind AudioPostProcessWrapper: two chains of stages over stereo that
// are switched on and off one by one. Both end in a limiter for each channel.
//
//   B: low-pass, harmonic shaper, reverb, loudness-following gain
//   A: reverb, widener, loudness-following gain
//
// With its reverb on, a chain works in blocks of 4096 frames and now and then
// answers that no frames are ready. No locks: its owner lets one thread in at
// a time.
#pragma once

#include <cstdint>

#include "dsp/engine/bass/harmonic_shaper.h"
#include "dsp/engine/dynamics/auto_gain_control.h"
#include "dsp/engine/dynamics/peak_limiter.h"
#include "dsp/engine/filters/biquad_filter.h"
#include "dsp/engine/sample_fifo.h"
#include "dsp/engine/space/reverb_unit.h"
#include "dsp/engine/space/stereo_widener.h"

namespace dsp {

class PostFxEngine {
 public:
  enum Stage : int32_t {
    kLowPassB = 4097,
    kShaperB = 4098,
    kGainB = 4099,
    kReverbB = 4100,
    kGainA = 8193,
    kWidenerA = 8194,
    kReverbA = 8195,
  };

  // All stages off, 44100 Hz.
  PostFxEngine();

  // Resets when the rate differs. Takes 22050 to 1536000 Hz.
  bool SetSampleRate(int rate);

  // Always resets.
  void Switch(Stage stage, bool on);

  // The cut-off frequency of the low-pass, 8000 Hz at first.
  void SetCrossover(int frequency);
  void SetHarmonics(const HarmonicShaper::Harmonics& harmonics);
  // The other stages take their settings themselves, at any time.
  AutoGainControl& gain_a() { return gain_a_; }
  AutoGainControl& gain_b() { return gain_b_; }
  StereoWidener& widener_a() { return widener_a_; }
  ReverbUnit& reverb_a() { return reverb_a_; }
  ReverbUnit& reverb_b() { return reverb_b_; }

  // Clears every stage's history. Frames that wait in a reverb's queues stay.
  void Reset();
  // Reset for another place in the stream: drops the waiting frames too.
  void Flush();

  // In place, on interleaved frames. `frames`, or 0 while too few are ready;
  // the samples then stay as they are.
  int ProcessA(int16_t* samples, int frames);
  int ProcessA(float* samples, int frames);
  int ProcessB(int16_t* samples, int frames);
  int ProcessB(float* samples, int frames);

 private:
  struct Limiters {
    void Reset();
    void Process(float* frames, int count);
    PeakLimiter left, right;
  };

  // Runs one of the chains below on samples of either kind.
  template <class Sample>
  int Process(bool (PostFxEngine::*chain)(float*, int), Sample* samples, int frames);
  // False when no frames are ready.
  bool RunA(float* block, int frames);
  bool RunB(float* block, int frames);

  void DesignLowPass();

  int rate_ = 44100;
  int crossover_ = 8000;
  SampleFifo work_{2};  // empty between calls

  bool low_pass_on_ = false;
  bool shaper_on_ = false;
  bool gain_a_on_ = false;
  bool gain_b_on_ = false;
  bool widener_on_ = false;
  bool reverb_a_on_ = false;
  bool reverb_b_on_ = false;

  BiquadFilter<float> low_pass_[2];
  HarmonicShaper shapers_[2] = {HarmonicShaper({1}), HarmonicShaper({1})};
  AutoGainControl gain_a_, gain_b_;
  StereoWidener widener_a_;
  ReverbUnit reverb_a_, reverb_b_;
  Limiters limiters_a_, limiters_b_;
};

}  // namespace dsp
