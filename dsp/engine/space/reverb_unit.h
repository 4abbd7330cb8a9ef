// Reverb as a stage of an effects chain: mixes what the reverberator makes of a
// stereo signal into the signal.
//
// Works in blocks of 4096 frames. One thread at a time.
#pragma once

#include "dsp/engine/sample_fifo.h"
#include "dsp/engine/space/efx_reverberator.h"

namespace dsp {

class ReverbUnit {
 public:
  // Begins with the generic preset at 44100 Hz.
  ReverbUnit() { Rebuild(); }

  // Rebuilds when the rate differs.
  void SetRate(int rate);
  // The reverberator forgets the signal. Frames that wait in the queues stay.
  void Rebuild();
  // Drops the waiting frames.
  void Clear();

  void SetParameters(const EfxReverbProperties& record);
  const EfxReverbProperties& parameters() const { return record_; }
  // A number outside the list changes nothing.
  void LoadPreset(int index);

  // What is left of the signal itself, and what the reverberator gets of it.
  void SetGains(float dry, float reverb_input);

  // In place. `frames`, or 0 until more than that many are ready; the samples
  // then stay as they are.
  int Process(float* samples, int frames);

 private:
  int rate_ = 44100;
  float dry_gain_ = 1;
  float reverb_input_gain_ = 1;
  EfxReverbProperties record_ = EfxPresets()[0];
  EfxReverberator reverberator_;
  SampleFifo input_{2};
  SampleFifo output_{2};
};

}  // namespace dsp
