/*
 * Estimates the frequency at which the spectrum of some audio ends. A clear edge is preferred,
 * then the start of the noise floor; with neither the full bandwidth is assumed. Silence and
 * unusable input give 0.
 */
#include "discverify/cutoff_frequency.h"

#include <algorithm>

#include "discverify/edge_search.h"
#include "discverify/floor_search.h"

namespace discverify {
namespace {

constexpr int kShortestSeconds = 3;

bool IsSilent(const MeanSpectrum& spectrum) {
  return std::ranges::count_if(spectrum.level, [](double level) { return level > -120; }) < 10;
}

}  // namespace

int FindCutoffBin(const MeanSpectrum& spectrum, int sample_rate) {
  if (IsSilent(spectrum)) return 0;
  if (const std::optional<int> edge = FindEdge(spectrum, sample_rate)) return *edge;
  return FindStartOfFloor(spectrum).value_or(kFullBandwidthBin);
}

int EstimateCutoffFrequency(const float* samples, int count, int sample_rate) {
  // Whole seconds count: 2.9 seconds are 2 and too short.
  if (!samples || count < kFrameSize || sample_rate <= 0 || sample_rate > kHighestRate ||
      count / sample_rate < kShortestSeconds) {
    return 0;
  }
  const MeanSpectrum spectrum(MeasureLevels(std::span(samples, count)));
  // Neighbouring bins are sample_rate / kFrameSize apart.
  return static_cast<int>(static_cast<float>(FindCutoffBin(spectrum, sample_rate) * sample_rate) /
                          kFrameSize);
}

}  // namespace discverify
