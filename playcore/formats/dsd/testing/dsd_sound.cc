/*
 * Turns a wave into one-bit sound with a feedback loop: each bit is the sign of an error summed up
 * twice, which the following bits work off. Tone makes a wave to feed it.
 */
#include "playcore/formats/dsd/testing/dsd_sound.h"

#include <cmath>
#include <numbers>

namespace playcore {

DsdSound Modulate(const Wave& wave, int64_t samples, int channels, int rate) {
  const int64_t bytes = (samples + 7) / 8;
  DsdSound sound{channels, rate, std::vector<uint8_t>(bytes * channels)};
  for (int c = 0; c < channels; ++c) {
    double first = 0, second = 0;  // what the output still owes the wave, summed up twice
    for (int64_t i = 0; i < 8 * bytes; ++i) {
      const bool bit = second >= 0;
      const double output = bit ? 1 : -1;
      first += wave(c, static_cast<double>(i) / rate) - output;
      second += first - output;
      // With two channels, bit 9 of channel 1 goes to byte 3 as 64.
      sound.bytes[i / 8 * channels + c] |= bit << (7 - i % 8);
    }
  }
  return sound;
}

Wave Tone(double hertz, double level) {
  return [=](int channel, double time) {
    return level * std::sin(2 * std::numbers::pi * hertz * (channel + 1) * time);
  };
}

}  // namespace playcore
