// The bundle's stages in their fixed order, and the settings that they run
// with.
//
// A new chain has heard nothing: replacing one by another clears it.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "dsp/engine/bundle/bass_stage.h"
#include "dsp/engine/bundle/bundle_config.h"
#include "dsp/engine/bundle/bundle_memory.h"
#include "dsp/engine/bundle/dc_removal.h"
#include "dsp/engine/bundle/equaliser_stage.h"
#include "dsp/engine/bundle/soft_mixer_gain.h"
#include "dsp/engine/bundle/spectrum_analyser.h"
#include "dsp/engine/bundle/treble_boost.h"
#include "dsp/engine/bundle/virtualiser_stage.h"

namespace dsp {

class EffectChain {
 public:
  // `block` is the most frames that Process is given.
  EffectChain(BundleMemory& memory, const BundleInstanceParams& params, int block);

  // The config is valid.
  void Configure(const BundleConfig& config, std::span<const HeadroomBand> headroom);
  const BundleConfig& config() const { return config_; }

  // Stereo in place.
  void Process(int16_t* samples, int frames);

  // Null when the bundle isn't capable of it.
  SpectrumAnalyser* spectrum() { return spectrum_ ? &*spectrum_ : nullptr; }

 private:
  BundleConfig config_;
  int16_t* scratch_;  // a stereo block
  VirtualiserStage virtualiser_;
  SoftMixerGain volume_;
  bool volume_set_ = false;  // until then it doesn't act
  EqualiserStage equaliser_;
  BassStage bass_;
  TrebleBoost treble_;
  SoftMixerGain left_{SoftMixerGain::kUnity};
  SoftMixerGain right_{SoftMixerGain::kUnity};
  std::optional<SpectrumAnalyser> spectrum_;
  DcRemoval dc_removal_;
};

}  // namespace dsp
