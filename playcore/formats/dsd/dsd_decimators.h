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

  double delay() const { return delay_; }  // in output samples

  // Reads every `stride`-th byte and fills `out`.
  void Process(const uint8_t* dsd, size_t stride, std::span<double> out);

 private:
  using ByteSums = std::array<int32_t, 256>;
  static std::span<const ByteSums> Table(int bits_per_output);

  std::span<const ByteSums> table_;  // for the oldest byte of the window first
  size_t bytes_per_output_;
  double delay_;
  std::vector<uint8_t> bytes_;  // the past, then the block under way
};

// Halves the rate with a half-band filter: every second tap but the centre is
// 0, so half of the samples count only through the centre.
class HalfBandDecimator {
 public:
  explicit HalfBandDecimator(std::span<const int32_t> half_of_taps);

  double delay() const { return delay_; }  // in output samples, of this filter alone

  // Reads twice as many samples as it writes, from the same place or another.
  void Process(const double* in, std::span<double> out);

 private:
  std::span<const int32_t> taps_;
  double delay_;
  // The past, then the block under way: the samples that meet the taps, and
  // those that meet the centre.
  std::vector<double> tapped_;
  std::vector<double> centred_;
};

}  // namespace playcore
