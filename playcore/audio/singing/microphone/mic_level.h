// The level that a host shows for the microphone.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

namespace playcore {

// 0 to 100, on a logarithmic scale: the mean magnitude of the loudest eight frames in a row.
// It looks at the first `frames` samples only, which is half of a stereo block.
inline int MicLevelOfFrame(const int16_t* samples, int frames, int channels) {
  const int run = 8 * channels;
  int loudest = 0;
  for (int first = 0; first + run <= frames; first += run) {
    int sum = 0;
    for (int i = first; i < first + run; ++i) sum += std::abs(samples[i]);
    loudest = std::max(loudest, sum);
  }
  const int mean = std::min(loudest / run, 32767);
  return static_cast<int>(std::log10(mean / 32767.0 * 9 + 1) * 100);
}

}  // namespace playcore
