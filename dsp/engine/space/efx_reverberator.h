// The reverberator behind the presets: early reflections, a late reverb of four
// lines that feed each other, and an echo.
//
//   input -> low-pass -> modulation -> master delay -+-> early reflections
//                                                    +-> late reverb, echo
//
// One channel in, two out. One thread at a time.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "dsp/engine/filters/biquad_filter.h"
#include "dsp/engine/space/efx_presets.h"

namespace dsp {

class EfxReverberator {
 public:
  // Forgets the signal and makes the delay lines long enough for the rate. Apply
  // must follow.
  void Rebuild(int rate);

  // Takes effect with the next sample.
  void Apply(const EfxReverbProperties& record);

  // Adds the reverb of `input` to `count` stereo frames.
  void Process(const float* input, float* frames, int count);

 private:
  static constexpr int kLines = 4;
  using Lines = std::array<float, kLines>;

  // Remembers as many samples as a power of two holds.
  class DelayLine {
   public:
    void Rebuild(double seconds, int rate);
    float Read(uint32_t position) const { return samples_[position & mask_]; }
    void Write(uint32_t position, float sample) { samples_[position & mask_] = sample; }

   private:
    std::vector<float> samples_ = std::vector<float>(1);
    uint32_t mask_ = 0;
  };

  struct OnePole {
    float Process(float x) { return last = FlushTiny(x + (last - x) * coefficient); }
    float coefficient = 0;
    float last = 0;
  };

  // Passes all frequencies alike and smears them in time.
  struct AllPass {
    float Process(uint32_t position, float x);
    DelayLine line;
    uint32_t offset = 0;
    float feed = 0;
    float coefficient = 0;
  };

  // A delay line that feeds back.
  struct Comb {
    float Read(uint32_t position) const { return line.Read(position - offset) * coefficient; }
    DelayLine line;
    uint32_t offset = 0;
    float coefficient = 0;
  };

  struct Modulator {
    float Process(uint32_t position, float x);
    DelayLine line;
    uint32_t index = 0;
    uint32_t range = 1;
    float depth = 0;
    float filter = 0;
    float coefficient = 0;
  };

  void ApplyModulation(const EfxReverbProperties& record);
  void ApplyEarly(const EfxReverbProperties& record);
  void ApplyLate(const EfxReverbProperties& record);
  void ApplyEcho(const EfxReverbProperties& record);

  float LowPassInput(float x);
  Lines EarlyReflections(float x);
  Lines LateReverb(float x);
  void Echo(float x, Lines* late);

  int rate_ = 0;
  uint32_t position_ = 0;

  std::array<OnePole, 2> input_low_pass_;
  Modulator modulator_;
  DelayLine master_delay_;
  std::array<uint32_t, 2> taps_{};  // into the master delay, early and late

  std::array<Comb, kLines> early_;
  float early_gain_ = 0;

  DelayLine decorrelator_;
  std::array<uint32_t, kLines - 1> decorrelator_offsets_{};
  std::array<Comb, kLines> late_;
  std::array<OnePole, kLines> late_low_pass_;
  std::array<AllPass, kLines> late_all_pass_;
  float late_density_gain_ = 0;
  float late_gain_ = 0;
  float mix_ = 0;  // how much each line takes of the others

  Comb echo_;
  OnePole echo_low_pass_;
  AllPass echo_all_pass_;
  float echo_density_gain_ = 0;
  float echo_gain_ = 0;
  float beside_echo_gain_ = 1;

  std::array<float, 2> early_pan_{};
  std::array<float, 2> late_pan_{};
};

}  // namespace dsp
