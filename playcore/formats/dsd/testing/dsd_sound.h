// One-bit audio for tests and benchmarks, made by a small sigma-delta
// modulator.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

namespace playcore {

struct DsdSound {
  int channels = 2;
  int rate = 2822400;          // Hz, a multiple of 44,100
  std::vector<uint8_t> bytes;  // one of each channel in turn, the oldest bit highest

  // In bytes, of all channels: 1/75 second.
  int frame_size() const { return channels * (rate / 600); }
};

// The value of a channel at a time in seconds, from -0.7 to 0.7: beyond that
// the modulator loses its footing.
using Wave = std::function<double(int channel, double time)>;

// `samples` of each channel; the last byte is filled up.
DsdSound Modulate(const Wave& wave, int64_t samples, int channels = 2, int rate = 2822400);

// A sine in the first channel, and its multiples in the others.
Wave Tone(double hertz, double level);

}  // namespace playcore
