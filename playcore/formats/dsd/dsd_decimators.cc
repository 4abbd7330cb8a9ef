/*
 * Filters one-bit audio down to PCM in two kinds of steps: BitDecimator adds up one table entry
 * per byte of its window, and HalfBandDecimator halves the rate of the numbers it is given. Both
 * windows reach back into earlier calls, so NextBlock keeps that past in front of each new block.
 * The constructors size the buffers to exactly that past, which makes the first call like the
 * others.
 */
#include "playcore/formats/dsd/dsd_decimators.h"

#include <algorithm>

#include "playcore/formats/dsd/dsd_filter_tables.h"

namespace playcore {
namespace {

constexpr uint8_t kSilence = 0xAA;

// Keeps the last `past` items of a buffer in front, and makes room behind them.
template <class T>
T* NextBlock(std::vector<T>& buffer, size_t past, size_t size) {
  // The buffer must hold at least `past` items. The pointer returned is good until the next call,
  // since resizing may move the buffer.
  buffer.erase(buffer.begin(), buffer.end() - past);
  buffer.resize(past + size);
  return buffer.data() + past;
}

}  // namespace

std::span<const BitDecimator::ByteSums> BitDecimator::Table(int bits_per_output) {
  auto make = [](std::span<const int32_t> half_of_taps) {
    const size_t taps = 2 * half_of_taps.size();
    std::vector<ByteSums> table(taps / 8);
    for (size_t tap = 0; tap < taps; ++tap) {
      // The taps are symmetric and just half are stored: of 16, tap 10 takes the weight at 15 - 10
      // = 5.
      int32_t weight = half_of_taps[std::min(tap, taps - 1 - tap)];
      // The newest bit, the lowest of the newest byte, meets the first tap.
      ByteSums& sums = table[table.size() - 1 - tap / 8];
      for (int byte = 0; byte < 256; ++byte) {
        // A set bit counts as +1, a clear one as -1.
        sums[byte] += (byte >> tap % 8 & 1) ? weight : -weight;
      }
    }
    return table;
  };
  // Both tables are built at the first call and stay, so the spans handed out remain valid.
  static const std::vector<ByteSums> by_16 = make(kBy16);
  static const std::vector<ByteSums> by_8 = make(kBy8);
  return bits_per_output == 16 ? by_16 : by_8;
}

BitDecimator::BitDecimator(int bits_per_output)
    : table_(Table(bits_per_output)),
      bytes_per_output_(bits_per_output / 8),
      delay_((8.0 * table_.size() - 1) / (2 * bits_per_output)),
      bytes_(table_.size() - bytes_per_output_, kSilence) {}

void BitDecimator::Process(const uint8_t* dsd, size_t stride, std::span<double> out) {
  const size_t past = table_.size() - bytes_per_output_;
  const size_t size = out.size() * bytes_per_output_;
  uint8_t* block = NextBlock(bytes_, past, size);
  for (size_t i = 0; i < size; ++i) block[i] = dsd[i * stride];

  const uint8_t* window = bytes_.data();
  for (double& sample : out) {
    int32_t sum = 0;
    // The first window ends with the first output's new bytes, the last with the end of the block.
    for (size_t i = 0; i < table_.size(); ++i) sum += table_[i][window[i]];
    sample = sum;
    window += bytes_per_output_;
  }
}

HalfBandDecimator::HalfBandDecimator(std::span<const int32_t> half_of_taps)
    : taps_(half_of_taps),
      delay_(half_of_taps.size() - 0.5),
      tapped_(2 * taps_.size() - 1),
      centred_(taps_.size() - 1) {}

void HalfBandDecimator::Process(const double* in, std::span<double> out) {
  double* tapped = NextBlock(tapped_, 2 * taps_.size() - 1, out.size());
  double* centred = NextBlock(centred_, taps_.size() - 1, out.size());
  for (size_t i = 0; i < out.size(); ++i) {
    // The block is copied whole before any output is written, so `out` may lie over `in`.
    centred[i] = in[2 * i];
    tapped[i] = in[2 * i + 1];
  }

  // No input brings any sample near the limits of 32 bits.
  const double* newest = tapped;
  const double* oldest = tapped_.data();
  for (size_t i = 0; i < out.size(); ++i) {
    // The centre weighs 2^30, one half on the scale of 2^31 used below. `centred_[i]` is
    // taps_.size() - 1 samples older than the newest, midway between the outermost taps.
    double sum = 0x1p30 * centred_[i];
    for (size_t tap = 0; tap < taps_.size(); ++tap) {
      // Samples equally far from the centre share a tap, which saves half of the multiplications.
      sum += taps_[tap] * (oldest[i + tap] + newest[i - tap]);
    }
    out[i] = static_cast<int32_t>((sum + 0x7FFFFFFF) * 0x1p-31);
  }
}

}  // namespace playcore
