/*
 * Collects samples in a queue, which hands blocks to Mix, and gives finished frames back later.
 * The record is kept here because rebuilding the reverberator loses its settings, so Rebuild
 * applies it again.
 */
#include "dsp/engine/space/reverb_unit.h"

namespace dsp {

void ReverbUnit::SetRate(int rate) {
  if (rate == rate_) return;
  rate_ = rate;
  Rebuild();
}

void ReverbUnit::Rebuild() {
  reverberator_.Rebuild(rate_);
  reverberator_.Apply(record_);
}

void ReverbUnit::SetParameters(const EfxReverbProperties& record) {
  record_ = record;
  reverberator_.Apply(record_);
}

void ReverbUnit::LoadPreset(int index) {
  if (index >= 0 && index < std::ssize(EfxPresets())) SetParameters(EfxPresets()[index]);
}

void ReverbUnit::SetGains(float dry, float reverb_input) {
  dry_gain_ = dry;
  reverb_input_gain_ = reverb_input;
}

void ReverbUnit::Mix(float* block) {
  float mono[kBlock];
  for (int i = 0; i < kBlock; ++i) {
    // Must read both channels before the dry gain changes them. The reverb is added after that
    // gain, which leaves it alone.
    mono[i] = reverb_input_gain_ * (block[2 * i] + block[2 * i + 1]);
    block[2 * i] *= dry_gain_;
    block[2 * i + 1] *= dry_gain_;
  }
  reverberator_.Process(mono, block, kBlock);
}

int ReverbUnit::Process(float* samples, int frames) {
  if (!queue_.Push(samples, frames, [this](float* block) { Mix(block); })) return frames;
  return queue_.ready() > frames ? queue_.Pop(samples, frames) : 0;
}

}  // namespace dsp
