/*
 * Turns 16-bit samples into hashes, one for each frame that frames_ completes. A frame is windowed
 * and transformed, its power is summed up by band, and the differences between bands are compared
 * with those of two frames earlier. What is left of an unfinished frame and the last two rows
 * carry over between calls, so Reset has to separate one recording from the next.
 */
#include "playcore/tools/fingerprints/band_energy_analyzer.h"

#include <cmath>
#include <numbers>

namespace playcore {
namespace {

constexpr double kLeastEnergy = 0.0001;

}  // namespace

// A Hamming window, and the semitones from 349 Hz to 2,489 Hz.
BandEnergyAnalyzer::BandEnergyAnalyzer() {
  for (int k = 0; k < kFrameSize; ++k) {
    window_[k] = 0.54 - 0.46 * std::cos(2 * std::numbers::pi * k / (kFrameSize - 1));
  }
  constexpr double kBinWidth = double{kSampleRate} / kFrameSize;
  // One edge more than there are bands, as band i ends where i + 1 begins. At i = 4 the exponent
  // is 0, which gives 440 Hz.
  for (int i = 0; i <= kBands; ++i) {
    edges_[i] = static_cast<int>(440 * std::exp2((i - 4) / 12.0) / kBinWidth + 0.5);
  }
}

void BandEnergyAnalyzer::Reset() {
  frames_.Clear();
  history_ = {};
}

std::vector<uint32_t> BandEnergyAnalyzer::Process(std::span<const int16_t> samples) {
  std::vector<uint32_t> hashes;
  frames_.Append(samples, [&](const Frames::Frame& frame) {
    const Row row = MeasureBands(frame);
    // history_[0] is the older of the two rows. At the start both are zeros, so the first two
    // hashes compare with silence.
    hashes.push_back(Hash(row, history_[0]));
    history_ = {history_[1], row};
  });
  return hashes;
}

BandEnergyAnalyzer::Row BandEnergyAnalyzer::MeasureBands(const Frames::Frame& frame) const {
  ComplexFft::Values values;
  // The factor brings 16-bit samples into the range from -1 to 1.
  for (int k = 0; k < kFrameSize; ++k) values[k] = {frame[k] * 0x1p-15 * window_[k], 0};
  fft_.Transform(&values);

  Row row{};
  double total = 0;
  for (int band = 0; band < kBands; ++band) {
    for (int bin = edges_[band]; bin < edges_[band + 1]; ++bin) {
      const auto [re, im] = values[bin];
      const double power = re * re + im * im;
      row[band] += power;
      total += power;
    }
  }
  // Shares of the total make the row independent of loudness. The threshold applies to the energy
  // before the division, and it also keeps silence, with a total of 0, from dividing by zero.
  for (double& energy : row) energy = energy <= kLeastEnergy ? 0 : energy / total;
  return row;
}

uint32_t BandEnergyAnalyzer::Hash(const Row& now, const Row& before) {
  uint32_t hash = 0;
  for (int band = 0; band + 2 < kBands; ++band) {
    // Shares of 0.30 and 0.10 now against 0.25 and 0.15 before compare 0.20 with 0.10 and give a
    // 1; a tie gives 0. Band 0 ends up in the highest of the kBands - 2 bits.
    hash = hash << 1 | (now[band] - now[band + 2] > before[band] - before[band + 2]);
  }
  return hash;
}

}  // namespace playcore
