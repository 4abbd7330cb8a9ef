// Measures the level of the sound in some frequency bands and keeps a short
// history of it, one entry every 20 ms, for a display.
//
// The display's thread and the sound's must not meet in here; the owner sees
// to that.
#pragma once

#include <cstdint>
#include <span>

#include "dsp/engine/bundle/band_pass.h"
#include "dsp/engine/bundle/bundle_memory.h"

namespace dsp {

struct SpectrumBand {
  int q;     // times 100, 25 to 1200
  int gain;  // dB, -15 to 15
};

class SpectrumAnalyser {
 public:
  // The bands spread evenly from 0 Hz to half the sample rate. Their list
  // outlives the analyser.
  SpectrumAnalyser(BundleMemory& memory, std::span<const SpectrumBand> bands, int history_ms);

  // `decay` is 0 (slow) to 2. Another rate forgets everything measured.
  void Configure(int rate_index, int decay);

  void Process(const int16_t* stereo, int frames);

  // The levels of a moment, and peaks that fall from one Read to the next. One
  // place for each band. The time is in ms within the last block; what lies
  // out of reach reads as silence.
  void Read(int time, uint8_t* levels, uint8_t* peaks);

 private:
  struct State {
    BandPass::State filter;
    int32_t level;  // Q15
  };

  void Restart(int rate_index);
  void FollowLevels();
  void StoreLevels();

  std::span<const SpectrumBand> bands_;
  int entries_;
  uint8_t* history_;  // entry after entry, all bands in each
  uint8_t* peaks_;
  State* states_;
  BandPass* filters_;

  int rate_index_ = -1;
  int32_t keep_ = 0, rise_ = 0;  // how a level follows its band, Q31
  int next_entry_ = 0;
  int until_look_ = 0;     // levels look at one sample of several
  int since_entry_ = 0;    // samples
  int last_entry_ms_ = 0;  // within the last block
};

}  // namespace dsp
