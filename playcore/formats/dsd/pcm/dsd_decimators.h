// The two kinds of low-pass filter between one-bit audio and PCM. Each object
// filters one channel and keeps what it needs of the past between calls.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace playcore {

// Turns one-bit audio, 8 samples a byte, into numbers of up to 2^28.
//
// It never looks at a single bit: each byte picks its sum of 8 taps out of a
// table that all objects share.
class BitDecimator {
 public:
  // 16 or 8 bits in for each number out.
  explicit BitDecimator(int bits_per_output);

  double delay() const;  // in output samples

  // Reads every `stride`-th byte, as many as it takes to fill `out`.
  void Process(const uint8_t* dsd, size_t stride, std::span<double> out);

 private:
  using ByteSums = std::array<int32_t, 256>;
  static std::span<const ByteSums> Table(int bits_per_output);

  std::span<const ByteSums> table_;  // for the oldest byte of the window first
  size_t bytes_per_output_;
  std::vector<uint8_t> bytes_;
};

// Halves the rate with a half-band filter: every second tap but the centre is
// 0, so half of the samples count only through the centre.
class HalfBandDecimator {
 public:
  explicit HalfBandDecimator(std::span<const int32_t> half_of_taps) : taps_(half_of_taps) {}

  double delay() const { return taps_.size() - 0.5; }  // in output samples

  // Reads twice as many samples as it writes. They may share their place.
  void Process(const double* in, std::span<double> out);

 private:
  std::span<const int32_t> taps_;
  std::vector<double> tapped_;   // the samples that meet the taps
  std::vector<double> centred_;  // those that meet the centre
};

}  // namespace playcore
