#include "dsp/engine/bundle/effect_chain.h"

#include <algorithm>

#include "dsp/engine/bundle/gain_laws.h"

namespace dsp {
namespace {

// 0 when the treble boost is off.
int TrebleLevel(const BundleConfig& config) {
  bool on = config.operating_mode == 1 && config.treble_mode == 1 &&
            config.treble_level != BundleConfig::kSecondVariant;
  return on ? config.treble_level : 0;
}

}  // namespace

EffectChain::EffectChain(BundleMemory& memory, const BundleInstanceParams& params, int block)
    : scratch_(memory.scratch.Take<int16_t>(2 * block)),
      volume_(params.buffer_mode == BundleInstanceParams::kManaged ? 0 : SoftMixerGain::kUnity),
      bass_(memory),
      treble_(memory) {}

void EffectChain::Configure(const BundleConfig& config, std::span<const HeadroomBand> headroom) {
  if (config.rate_index != config_.rate_index || TrebleLevel(config) != TrebleLevel(config_)) {
    treble_.Configure(config.rate_index, TrebleLevel(config));
  }

  // The ramp still goes by the old rate: the first one, at index 0, is short.
  volume_.RampTo(VolumeGain(config.volume), config_.rate_index, 2);

  if (config.balance != config_.balance) {
    left_.RampTo(FineGain(16 * std::min(0, -config.balance)), config.rate_index, 1);
    right_.RampTo(FineGain(16 * std::min<int>(0, config.balance)), config.rate_index, 1);
  }

  bass_.Configure({.on = config.operating_mode == 1 && config.bass_mode == 1,
                   .rate_index = config.rate_index,
                   .effect_level = config.bass_effect_level,
                   .centre_index = config.bass_centre_index,
                   .high_pass = config.bass_high_pass == 1});
  config_ = config;
  configured_ = true;
}

void EffectChain::Process(int16_t* samples, int frames) {
  if (configured_) volume_.Apply(samples, 2 * frames);
  bass_.Process(samples, frames, scratch_);
  treble_.Process(samples, frames);
  left_.Apply(samples, frames, 2);
  right_.Apply(samples + 1, frames, 2);
  dc_removal_.Process(samples, frames);
}

}  // namespace dsp
