// Finds the peaks of a spectrogram, row by row, and pairs them into landmarks.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <tuple>
#include <vector>

namespace playcore {

struct FingerprintRecord {
  uint32_t hash;
  uint16_t time;  // the row of the first peak

  bool operator==(const FingerprintRecord&) const = default;
};

inline bool FingerprintRecordLess(const FingerprintRecord& a, const FingerprintRecord& b) {
  return std::tie(a.time, a.hash) < std::tie(b.time, b.hash);
}

// A peak is a cell that nothing exceeds in the diamond around it. As an anchor it is paired
// with the two strongest peaks, its targets, in the rows that follow. Silence precedes the
// first row.
class LandmarkFinder {
 public:
  static constexpr int kBins = 512;
  using Row = std::array<double, kBins>;  // powers

  // Appends the landmarks of the row that came 29 before this one.
  void AddRow(const Row& row, std::vector<FingerprintRecord>* records);

 private:
  static constexpr int kContextRows = 5;  // on both sides of a peak

  struct Peak {
    int bin;
    double power;
  };

  // Counted from the middle of `rows_`, which is the row that is examined.
  const Row& RowAt(int offset) const;
  std::vector<Peak> FindPeaks() const;
  bool IsPeak(int bin) const;
  // For a peak in the first row of `peaks_`.
  void PairWithTargets(const Peak& anchor, std::vector<FingerprintRecord>* records) const;

  std::array<Row, 2 * kContextRows + 1> rows_{};  // a ring, in which the newest replaces the oldest
  int64_t row_count_ = 0;
  std::deque<std::vector<Peak>> peaks_;  // by rows, each in the order of its bins
  uint16_t time_ = 0;                    // of the first of those
};

}  // namespace playcore
