#include "playcore/formats/dsd/pcm/dsd_decimators.h"

#include <algorithm>

#include "playcore/formats/dsd/dsd_bytes.h"
#include "playcore/formats/dsd/pcm/dsd_filter_tables.h"

namespace playcore {
namespace {

constexpr size_t kLanes = 4;  // samples worked on side by side, in vectors

// The place behind the past, with room for a block. The last vector may run
// over the block's end.
template <class T>
T* MakeRoom(std::vector<T>& buffer, size_t past, size_t block) {
  if (buffer.size() < past + block + kLanes) buffer.resize(past + block + kLanes);
  return buffer.data() + past;
}

template <class T>
void KeepPast(std::vector<T>& buffer, size_t past, size_t block) {
  std::shift_left(buffer.begin(), buffer.begin() + past + block, block);
}

// The numbers are fixed so that the compiler writes out the lookups.
template <size_t kWindow, size_t kStep, class ByteSums>
void AddUp(const ByteSums* table, const uint8_t* window, std::span<double> out) {
  for (double& sample : out) {
    int32_t sum = 0;
#pragma GCC unroll 20
    for (size_t i = 0; i < kWindow; ++i) sum += table[i][window[i]];
    sample = sum;
    window += kStep;
  }
}

}  // namespace

std::span<const BitDecimator::ByteSums> BitDecimator::Table(int bits_per_output) {
  constexpr auto make = []<size_t kHalf>(const int32_t(&half_of_taps)[kHalf]) {
    constexpr size_t taps = 2 * kHalf;
    std::array<ByteSums, taps / 8> table{};
    for (size_t tap = 0; tap < taps; ++tap) {
      int32_t weight = half_of_taps[std::min(tap, taps - 1 - tap)];
      // The newest bit, the lowest of the newest byte, meets the first tap.
      ByteSums& sums = table[table.size() - 1 - tap / 8];
      for (int byte = 0; byte < 256; ++byte) {
        sums[byte] += (byte >> tap % 8 & 1) ? weight : -weight;
      }
    }
    return table;
  };
  // Constants: at the end of the process a song may still fade out.
  static constexpr auto by_16 = make(kDsdLowPassBy16);
  static constexpr auto by_8 = make(kDsdLowPassBy8);
  if (bits_per_output == 16) return by_16;
  return by_8;
}

BitDecimator::BitDecimator(int bits_per_output)
    : table_(Table(bits_per_output)),
      bytes_per_output_(bits_per_output / 8),
      bytes_(table_.size() - bytes_per_output_, kDsdSilence) {}

double BitDecimator::delay() const { return (8.0 * table_.size() - 1) / (16 * bytes_per_output_); }

void BitDecimator::Process(const uint8_t* dsd, size_t stride, std::span<double> out) {
  const size_t past = table_.size() - bytes_per_output_;
  const size_t size = out.size() * bytes_per_output_;
  uint8_t* block = MakeRoom(bytes_, past, size);
  for (size_t i = 0; i < size; ++i) block[i] = dsd[i * stride];

  if (bytes_per_output_ == 2) {
    AddUp<20, 2>(table_.data(), bytes_.data(), out);
  } else {
    AddUp<10, 1>(table_.data(), bytes_.data(), out);
  }
  KeepPast(bytes_, past, size);
}

void HalfBandDecimator::Process(const double* in, std::span<double> out) {
  const size_t tapped_past = 2 * taps_.size() - 1;
  const size_t centred_past = taps_.size() - 1;
  double* tapped = MakeRoom(tapped_, tapped_past, out.size());
  double* centred = MakeRoom(centred_, centred_past, out.size());
  for (size_t i = 0; i < out.size(); ++i) {
    centred[i] = in[2 * i];
    tapped[i] = in[2 * i + 1];
  }

  for (size_t i = 0; i < out.size(); i += kLanes) {
    const double* newest = tapped + i;
    const double* oldest = newest - tapped_past;
    const double* centre = centred + i - centred_past;
    double sums[kLanes] = {};
    for (size_t tap = 0; tap < taps_.size(); ++tap) {
      double weight = taps_[tap];
      for (size_t lane = 0; lane < kLanes; ++lane) {
        sums[lane] += weight * (oldest[lane + tap] + (newest - tap)[lane]);
      }
    }
    // No input brings a sample beyond 2.2 x 2^28.
    for (size_t lane = 0; lane < kLanes; ++lane) {
      double sum = sums[lane] + 0x1p30 * centre[lane];
      sums[lane] = static_cast<int32_t>((sum + 0x7FFFFFFF) * 0x1p-31);
    }
    std::copy_n(sums, std::min(kLanes, out.size() - i), out.data() + i);
  }
  KeepPast(tapped_, tapped_past, out.size());
  KeepPast(centred_, centred_past, out.size());
}

}  // namespace playcore
