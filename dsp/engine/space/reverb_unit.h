// Reverb as a stage of an effects chain: mixes what the reverberator makes of a
// stereo signal into the signal.
//
// Works in blocks of 4096 frames. One thread at a time.
#pragma once

#include "dsp/engine/block_queue.h"
#include "dsp/engine/space/efx_reverberator.h"

namespace dsp {

class ReverbUnit {
 public:
  // Begins with the generic preset at 44100 Hz.
  ReverbUnit() { Rebuild(); }

  // Rebuilds when the rate differs.
  void SetRate(int rate);
  // The reverberator forgets the signal. Frames that wait stay.
  void Rebuild();
  // Drops the waiting frames.
  void Clear() { queue_.Clear(); }

  void SetParameters(const EfxReverbProperties& record);
  const EfxReverbProperties& parameters() const { return record_; }
  // A number outside the list changes nothing.
  void LoadPreset(int index);

  // What is left of the signal itself, and what the reverberator gets of it.
  void SetGains(float dry, float reverb_input);

  // In place. `frames`, or 0 until more than that many are ready; the samples
  // then stay as they are.
  int Process(float* samples, int frames);
  // Instead of Process while the reverb is off: what waits is still played, and all that
  // comes follows it unchanged.
  int Pass(float* samples, int frames) { return queue_.Pass(samples, frames); }

 private:
  static constexpr int kBlock = 4096;

  void Mix(float* block);

  int rate_ = 44100;
  float dry_gain_ = 1;
  float reverb_input_gain_ = 1;
  EfxReverbProperties record_ = EfxPresets()[0];
  EfxReverberator reverberator_;
  BlockQueue queue_{2, kBlock};
};

}  // namespace dsp
