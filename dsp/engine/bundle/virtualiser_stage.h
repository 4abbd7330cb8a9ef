// The bundle's way to widen a stereo signal: middle and sides go through filters
// of their own, a short echo joins them with opposite signs on left and right,
// and quiet passages come out louder.
//
// Switched on, it stays dry for a moment, while its filters settle, and then
// fades in.
#pragma once

#include <array>
#include <cstdint>

#include "dsp/engine/bundle/bundle_memory.h"
#include "dsp/engine/bundle/soft_mixer_gain.h"
#include "dsp/engine/bundle/virtualiser_tables.h"

namespace dsp {

class VirtualiserStage {
 public:
  struct Params {
    bool on = false;
    int variant = 0;  // 0 or 1
    bool mono = false;
    int rate_index = 0;
    int effect_level = 0;  // Q15
    int echo_level = 0;    // percent

    bool operator==(const Params&) const = default;
  };

  explicit VirtualiserStage(BundleMemory& memory)
      : state_(memory.persistent.Take<State>()), filters_(memory.coefficients.Take<Filters>()) {}

  // Another rate or variant forgets the signal; other changes glide.
  void Configure(const Params& params);

  bool active() const { return params_.on || !wet_gain_.RestsAt(0); }

  // Stereo in place. `scratch` has room for as many frames.
  void Process(int16_t* samples, int frames, int16_t* scratch);

 private:
  static constexpr int kLongestEcho = 512;  // frames

  struct FilterState {
    int32_t x1, x2;
    int32_t y1, y2;  // with 16 more bits than the samples
  };
  struct State {
    FilterState middle, side;
    FilterState echo[2], tone[2];
  };
  struct Filters {
    VirtualiserFilter middle, side, echo, tone;
  };

  static int16_t Filter(const VirtualiserFilter& filter, FilterState& state, int32_t x);

  void Restart();
  void RampGains();

  void MakeWet(const int16_t* samples, int frames, int16_t* wet);
  void AddEcho(int16_t* frame);
  void BoostQuiet(int16_t* samples, int frames);

  State* state_;
  Filters* filters_;
  Params params_{.rate_index = -1};  // the first real ones load the filters
  SoftMixerGain wet_gain_{0};
  SoftMixerGain dry_gain_{0};
  bool settling_ = false;
  int settling_frames_ = 0;
  int boost_ = 0;  // of quiet samples, Q15
  std::array<int16_t, 2 * kLongestEcho> echo_{};
  int echo_position_ = 0;
};

}  // namespace dsp
