// A chain of 16-bit fixed-point effects over stereo: virtualiser, volume,
// equaliser, bass, treble, balance, spectrum and DC removal, in this order.
//
// BassEnhancer runs it, for the bass alone; the other stages are there for whoever
// sets them up. The virtualiser and the equaliser of the built-in plug-in are
// Virtualizer and GraphicEqualizer10, not the ones here.
//
// The bundle owns no memory: ask for its table, allocate the regions, create
// the bundle in them, and free them after the last call. One thread at a time;
// the owner sees to that.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "dsp/engine/bundle/bundle_config.h"
#include "dsp/engine/bundle/bundle_memory.h"
#include "dsp/engine/bundle/effect_chain.h"
#include "dsp/engine/bundle/managed_buffer.h"

namespace dsp {

class FxBundle {
 public:
  // Fills in the sizes that Create wants for the same params.
  static BundleResult GetMemoryTable(const BundleInstanceParams& params, BundleMemoryTable* table);

  static BundleResult Create(const BundleMemoryTable& table, const BundleInstanceParams& params,
                             FxBundle** bundle);

  // What the bundle was created from.
  const BundleMemoryTable& memory_table() const { return table_; }

  // Interleaved stereo; both may be the same. With a mono source the input has
  // `frames` samples and the output is stereo all the same.
  BundleResult Process(const int16_t* input, int16_t* output, int frames);

  // Copied, bands included, and in force from the next Process on. Refused
  // settings change nothing. Another source format clears the bundle.
  BundleResult SetConfig(const BundleConfig& config);
  // The last settings accepted. The bands stay valid until the next such call.
  BundleConfig GetConfig();

  BundleResult SetHeadroom(const HeadroomParams& headroom);
  HeadroomParams GetHeadroom();

  // Forgets everything heard; the settings stay.
  void Clear();

  // Null unless the bundle was created capable of it.
  SpectrumAnalyser* spectrum() { return sound_.chain.spectrum(); }

 private:
  // All that Clear renews.
  struct Sound {
    Sound(BundleMemory& memory, const BundleInstanceParams& params);

    std::optional<ManagedBuffer> buffer;  // in managed mode
    EffectChain chain;
  };

  FxBundle(BundleMemory& memory, const BundleInstanceParams& params,
           const BundleMemoryTable& table);

  void ApplySettings();

  const BundleMemoryTable table_;
  const BundleInstanceParams params_;

  // The settings point to the first store, what callers get to the second.
  EqBand* bands_;
  EqBand* shown_bands_;
  BundleConfig config_;
  std::array<HeadroomBand, HeadroomParams::kMaxBands> headroom_bands_{
      {{20, 4999, 3}, {5000, 24000, 4}}};
  std::array<HeadroomBand, HeadroomParams::kMaxBands> shown_headroom_bands_;
  HeadroomParams headroom_{.mode = 1, .bands = headroom_bands_.data(), .count = 2};
  bool settings_pending_ = false;

  const BundleMemory sound_memory_;
  Sound sound_;
};

}  // namespace dsp
