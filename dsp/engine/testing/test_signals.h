// Signals for the tests of the effects, and what they measure in the results.
#pragma once

#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

namespace dsp {

// Interleaved stereo, the same on both channels.
inline std::vector<float> StereoSine(double frequency, double amplitude, int frames,
                                     int rate = 44100) {
  std::vector<float> samples(2 * frames);
  for (int i = 0; i < 2 * frames; ++i) {
    samples[i] =
        static_cast<float>(amplitude * std::sin(2 * std::numbers::pi * frequency * (i / 2) / rate));
  }
  return samples;
}

inline std::vector<float> StereoNoise(double amplitude, int frames) {
  std::vector<float> samples(2 * frames);
  uint32_t seed = 7;
  for (int i = 0; i < 2 * frames; i += 2) {
    seed = seed * 1664525 + 1013904223;
    samples[i] = samples[i + 1] = static_cast<float>(amplitude * (seed / 2147483648.0 - 1));
  }
  return samples;
}

// Root mean square of one channel between two frames.
template <class Sample>
double Rms(const std::vector<Sample>& samples, int channel, int from, int to) {
  double sum = 0;
  for (int i = from; i < to; ++i) sum += std::pow(double(samples[2 * i + channel]), 2);
  return std::sqrt(sum / (to - from));
}

inline double Decibels(double ratio) { return 20 * std::log10(ratio); }

// Feeds stereo samples in blocks of `block` frames and returns all that comes
// back; `sizes`, when given, gets what each call answered.
template <class Process, class Sample>
std::vector<Sample> FeedTo(Process&& process, std::vector<Sample> samples, int block,
                           std::vector<int>* sizes = nullptr) {
  std::vector<Sample> result;
  for (size_t i = 0; i + 2 * block <= samples.size(); i += 2 * block) {
    int ready = process(&samples[i], block);
    if (sizes) sizes->push_back(ready);
    result.insert(result.end(), &samples[i], &samples[i] + 2 * ready);
  }
  return result;
}

template <class Effect, class Sample>
std::vector<Sample> Feed(Effect& effect, std::vector<Sample> samples, int block,
                         std::vector<int>* sizes = nullptr) {
  return FeedTo([&](Sample* data, int frames) { return effect.Process(data, frames); },
                std::move(samples), block, sizes);
}

}  // namespace dsp
