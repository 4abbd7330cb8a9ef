/*
 * Spreads one set of settings over the stages and runs blocks through them in place, from the
 * virtualiser to DC removal. Configure compares the new settings with config_, the last ones
 * applied, so that treble and balance aren't set again without need. The stages that write to a
 * separate buffer share one scratch block, which works because they run in turn.
 */
#include "dsp/engine/bundle/effect_chain.h"

#include <algorithm>

#include "dsp/engine/bundle/gain_laws.h"

namespace dsp {
namespace {

constexpr int kSpectrumHistoryMs = 500;
constexpr SpectrumBand kSpectrumBands[] = {{100, 0}, {100, 0}, {100, 0}, {100, 0}, {100, 0},
                                           {100, 0}, {100, 0}, {100, 0}, {100, 0}};

bool TakesSecondVariant(const BundleConfig& config) {
  return config.treble_mode == 1 && config.treble_level == BundleConfig::kSecondVariant;
}

// 0 when the treble boost is off.
int TrebleLevel(const BundleConfig& config) {
  // The second variant arrives as a treble level of 32767, so it is caught here; otherwise it
  // would count as the strongest boost.
  bool on = config.operating_mode == 1 && config.treble_mode == 1 && !TakesSecondVariant(config);
  return on ? config.treble_level : 0;
}

}  // namespace

// Members take their memory in the order of their declaration and the spectrum comes last, if at
// all, so equal params give an equal layout.
EffectChain::EffectChain(BundleMemory& memory, const BundleInstanceParams& params, int block)
    : scratch_(memory.scratch.Take<int16_t>(2 * block)),
      virtualiser_(memory),
      // Managed, the sound fades in from silence.
      volume_(params.buffer_mode == BundleInstanceParams::kManaged ? 0 : SoftMixerGain::kUnity),
      equaliser_(memory, params.max_equaliser_bands),
      bass_(memory),
      treble_(memory) {
  if (params.spectrum_capable) spectrum_.emplace(memory, kSpectrumBands, kSpectrumHistoryMs);
}

void EffectChain::Configure(const BundleConfig& config, std::span<const HeadroomBand> headroom) {
  const int rate = config.rate_index;
  const bool on = config.operating_mode == 1;
  const bool equaliser_on = on && config.equaliser_mode == 1;
  const std::span bands(config.bands, config.band_count);

  if (rate != config_.rate_index || TrebleLevel(config) != TrebleLevel(config_)) {
    treble_.Configure(rate, TrebleLevel(config));
  }

  int volume = config.volume;
  // The lower one wins and they don't add up: when 9 dB of headroom are needed, -3 dB becomes -9
  // and -20 dB stays.
  if (equaliser_on) volume = std::min(volume, -EqualiserHeadroom(bands, headroom));
  // Still at the old rate: the very first ramp, at index 0, is a short one.
  volume_.RampTo(VolumeGain(volume), config_.rate_index, 2);
  volume_set_ = true;

  // One side is lowered and the other never raised: a balance of 20 passes -320 for the left and 0
  // for the right.
  if (config.balance != config_.balance) {
    left_.RampTo(FineGain(16 * std::min(0, -config.balance)), rate, 1);
    right_.RampTo(FineGain(16 * std::min<int>(0, config.balance)), rate, 1);
  }

  bass_.Configure({.on = on && config.bass_mode == 1,
                   .rate_index = rate,
                   .effect_level = config.bass_effect_level,
                   .centre_index = config.bass_centre_index,
                   .high_pass = config.bass_high_pass == 1});
  equaliser_.Configure(equaliser_on, rate, bands);
  virtualiser_.Configure({.on = on && config.virtualiser_mode == 1,
                          .variant = TakesSecondVariant(config),
                          .mono = config.source_format != BundleConfig::kStereo,
                          .rate_index = rate,
                          .effect_level = config.virtualiser_effect_level,
                          .echo_level = config.virtualiser_reverb_level});
  if (spectrum_) spectrum_->Configure(rate, config.spectrum_decay);
  // Comes last, since the comparisons and the volume ramp above need the old settings. This copies
  // the pointer to the bands, not the bands.
  config_ = config;
}

void EffectChain::Process(int16_t* samples, int frames) {
  virtualiser_.Process(samples, frames, scratch_);
  // Comes before the equaliser, so that the room is already there when a band boosts.
  if (volume_set_) volume_.Apply(samples, 2 * frames);
  equaliser_.Process(samples, frames, scratch_);
  bass_.Process(samples, frames, scratch_);
  treble_.Process(samples, frames);
  left_.Apply(samples, frames, 2);
  right_.Apply(samples + 1, frames, 2);
  if (spectrum_ && config_.spectrum_mode == 1) spectrum_->Process(samples, frames);
  dc_removal_.Process(samples, frames);
}

}  // namespace dsp
