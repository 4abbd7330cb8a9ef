// The bundle's stages in their fixed order, and the settings that they run
// with.
//
// A new chain is silent until its first settings fade it in, except in
// unmanaged mode. Replacing it by a new one forgets everything heard.
#pragma once

#include <cstdint>
#include <span>

#include "dsp/engine/bundle/bass_stage.h"
#include "dsp/engine/bundle/bundle_config.h"
#include "dsp/engine/bundle/bundle_memory.h"
#include "dsp/engine/bundle/dc_removal.h"
#include "dsp/engine/bundle/soft_mixer_gain.h"
#include "dsp/engine/bundle/treble_boost.h"

namespace dsp {

class EffectChain {
 public:
  // `block` is the most that Process is given.
  EffectChain(BundleMemory& memory, const BundleInstanceParams& params, int block);

  // The config is valid, and its bands outlive it here.
  void Configure(const BundleConfig& config, std::span<const HeadroomBand> headroom);
  const BundleConfig& config() const { return config_; }

  // Stereo in place.
  void Process(int16_t* samples, int frames);

 private:
  BundleConfig config_;
  int16_t* scratch_;  // a stereo block
  SoftMixerGain volume_;
  bool configured_ = false;  // until then the volume doesn't act
  BassStage bass_;
  TrebleBoost treble_;
  SoftMixerGain left_{SoftMixerGain::kUnity};
  SoftMixerGain right_{SoftMixerGain::kUnity};
  DcRemoval dc_removal_;
};

}  // namespace dsp
