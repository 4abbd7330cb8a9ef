// Which channel of a song is heard on which speaker.
#pragma once

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstdint>
#include <numbers>
#include <string>
#include <vector>

namespace test {

// In Hz, of the tone by which a test knows this channel of a song.
inline int ToneOfChannel(int channel) { return 500 * (channel + 1); }

// For each speaker the channels whose tones are clearly heard there: "13" for the first and the
// third. It looks at a fifth of a second at 48,000 Hz, a quarter of a second behind the first
// sound.
inline std::vector<std::string> ChannelsHeard(const std::vector<int16_t>& samples, int speakers) {
  constexpr int kRate = 48'000, kCount = kRate / 5, kMostChannels = 8;
  constexpr int kPart = kRate / 100;  // a dropout turns the phases: each part is measured by itself
  const auto first = std::ranges::find_if(samples, [](int sample) { return std::abs(sample) > 9; });
  const int begin = static_cast<int>(first - samples.begin()) / speakers + kRate / 4;
  if (std::ssize(samples) < int64_t{begin + kCount} * speakers) return {};

  double levels[32][kMostChannels] = {}, highest = 0;
  for (int speaker = 0; speaker < speakers; ++speaker) {
    for (int channel = 0; channel < kMostChannels; ++channel) {
      for (int part = begin; part < begin + kCount; part += kPart) {
        std::complex<double> sum = 0;
        for (int i = part; i < part + kPart; ++i) {
          const double phase = 2 * std::numbers::pi * ToneOfChannel(channel) * i / kRate;
          sum += std::polar(1.0, phase) * static_cast<double>(samples[i * speakers + speaker]);
        }
        levels[speaker][channel] += std::abs(sum);
      }
      highest = std::max(highest, levels[speaker][channel]);
    }
  }
  std::vector<std::string> heard(speakers);
  for (int speaker = 0; speaker < speakers; ++speaker) {
    for (int channel = 0; channel < kMostChannels; ++channel) {
      if (levels[speaker][channel] <= highest / 2) continue;
      heard[speaker] += static_cast<char>('1' + channel);
    }
  }
  return heard;
}

}  // namespace test
