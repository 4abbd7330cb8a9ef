// The equaliser as a step of the chain: 31 bands, and a limiter behind them for
// each channel, which delays the sound by 255 frames.
#pragma once

#include <cstdint>

#include "playcore/audio/asp.h"
#include "playcore/audio/effects/equalizer_bank.h"
#include "playcore/audio/effects/fixed_peak_limiter.h"
#include "playcore/common/growing_buffer.h"

namespace playcore {

class Equalizer : public ASP {
 public:
  // Any thread. Both are brought into their ranges, 0 to 30 and -24 to 24 dB.
  void SetBand(int band, float gain_db);

  // Sound that isn't stereo passes as it is.
  int Process(void* data, int* bytes, int sample_rate, int channels, int bits_per_sample) override;
  void Reset() override;
  Kind GetKind() const override { return kEqualizer; }

 private:
  EqualizerBank bank_;
  FixedPeakLimiter limiters_[2];
  GrowingBuffer<int32_t> samples_;
};

}  // namespace playcore
