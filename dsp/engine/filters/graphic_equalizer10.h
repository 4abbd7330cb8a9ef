// The equaliser of the built-in plug-in: ten octave bands, each raised or lowered,
// and a preamplification.
//
// Flat settings leave samples untouched. One thread at a time; its owner sees
// to that.
#pragma once

#include <array>

#include "dsp/engine/filters/equalizer_bands.h"

namespace dsp {

class GraphicEqualizer10 {
 public:
  static constexpr int kBands = 10;

  GraphicEqualizer10();

  // In dB. A band outside 0 to 9 changes nothing.
  void SetBandGain(int band, float gain);
  // In dB, held within -20 and 20.
  void SetPreamp(float gain);

  // In place, interleaved. Channels from the ninth on are only preamplified.
  void Process(float* samples, int frames, int rate, int channels);

  void ClearHistory();

 private:
  static constexpr int kMaxChannels = 8;

  // What the bands of one channel remember. Arrays, so that the processor takes
  // several bands at once.
  struct Pass {
    double Process(const EqualizerBands& bands, int b, double x);
    std::array<double, kBands> x1{}, x2{}, y1{}, y2{};
  };
  struct Channel {
    float Process(const EqualizerBands& bands, const std::array<double, kBands>& gains,
                  float sample);
    Pass first, second;
  };

  std::array<double, kBands> gains_;  // what each band adds of its output
  float preamp_ = 1;
  int rate_ = 44100;
  std::array<Channel, kMaxChannels> channels_;
};

}  // namespace dsp
