#include "playcore/tools/fingerprints/transpose_rate.h"

#include <SoundTouch.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace playcore {
namespace {

// SoundTouch throws for more. Only its tempo stage asks for the rate, and that has nothing
// to do here.
constexpr int kHighestRate = 192'000;

int16_t ToSample(float value) {
  return static_cast<int16_t>(std::clamp<long>(std::lrint(value), INT16_MIN, INT16_MAX));
}

}  // namespace

std::vector<int16_t> TransposeRate(std::span<const int16_t> samples, int from_rate, int to_rate) {
  const auto target =
      static_cast<size_t>(static_cast<double>(samples.size()) / from_rate * to_rate);
  if (from_rate == to_rate) {
    return {samples.begin(), samples.begin() + std::min(samples.size(), target)};
  }
  soundtouch::SoundTouch transposer;
  transposer.setChannels(1);
  transposer.setSampleRate(std::min(from_rate, kHighestRate));
  transposer.setRate(static_cast<float>(from_rate) / static_cast<float>(to_rate));
  transposer.setSetting(SETTING_USE_AA_FILTER, 1);

  std::vector<int16_t> output;
  output.reserve(target);
  std::array<float, 4096> block;
  // Silence follows the input, and pushes out what the tempo stage holds back.
  while (output.size() < target) {
    const size_t taken = std::min(samples.size(), block.size());
    std::fill(std::copy_n(samples.begin(), taken, block.begin()), block.end(), 0.0f);
    samples = samples.subspan(taken);
    transposer.putSamples(block.data(), block.size());
    while (const size_t count = transposer.receiveSamples(
               block.data(), std::min(block.size(), target - output.size()))) {
      std::transform(block.begin(), block.begin() + count, std::back_inserter(output), ToSample);
    }
  }
  return output;
}

}  // namespace playcore
