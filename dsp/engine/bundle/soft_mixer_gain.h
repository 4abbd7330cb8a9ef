// A gain that glides to a new value in 100 ms, so that no change of level
// clicks.
//
// Gains are Q15: 32767 stands for 1 and leaves samples untouched.
#pragma once

#include <cstdint>

namespace dsp {

class SoftMixerGain {
 public:
  static constexpr int32_t kUnity = 32767;

  // At rest.
  explicit SoftMixerGain(int32_t gain) { Scale(gain, gain); }

  // `channels` is 2 when Apply is given both channels as one stream.
  void RampTo(int32_t gain, int rate_index, int channels);

  // In place, on every `stride`-th sample.
  void Apply(int16_t* samples, int count, int stride = 1);

  int32_t target() const { return target_ >> (16 - shift_); }
  int32_t current() const { return current_ >> (16 - shift_); }
  bool RestsAt(int32_t gain) const { return current_ == target_ && target() == gain; }

 private:
  void Scale(int32_t current, int32_t target);

  // Scaled by 2^(16 - shift_), where the shift makes room for gains above 1.
  int32_t current_;
  int32_t target_;
  int32_t shift_;
  int32_t step_ = 1;  // for each four samples
};

// samples = wet_gain * wet + dry_gain * samples, saturated. Spoils `wet`.
void MixStreams(SoftMixerGain& wet_gain, int16_t* wet, SoftMixerGain& dry_gain, int16_t* samples,
                int count);

}  // namespace dsp
