#include "dsp/engine/space/reverb_unit.h"

namespace dsp {
namespace {

constexpr int kBlock = 4096;

}  // namespace

void ReverbUnit::SetRate(int rate) {
  if (rate == rate_) return;
  rate_ = rate;
  Rebuild();
}

void ReverbUnit::Rebuild() {
  reverberator_.Rebuild(rate_);
  reverberator_.Apply(record_);
}

void ReverbUnit::Clear() {
  input_.Clear();
  output_.Clear();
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

int ReverbUnit::Process(float* samples, int frames) {
  if (!input_.Push(samples, frames)) return frames;
  while (input_.frames() >= kBlock) {
    float mono[kBlock];
    float* block = input_.data();
    for (int i = 0; i < kBlock; ++i) {
      mono[i] = reverb_input_gain_ * (block[2 * i] + block[2 * i + 1]);
      block[2 * i] *= dry_gain_;
      block[2 * i + 1] *= dry_gain_;
    }
    reverberator_.Process(mono, block, kBlock);
    output_.Push(block, kBlock);
    input_.Drop(kBlock);
  }
  return output_.frames() > frames ? output_.Pop(samples, frames) : 0;
}

}  // namespace dsp
