// What a coded DST frame says of itself before its sound begins: the filters
// that predict the next bit, how likely each prediction is to fail, and where
// in each channel each of them holds. After ISO/IEC 14496-3, part 10.
#pragma once

#include <array>
#include <cstdint>

#include "playcore/formats/dsd/dst/dst_bit_reader.h"

namespace playcore {

inline constexpr int kDstMaxChannels = 6;
inline constexpr int kDstMaxTables = 2 * kDstMaxChannels;

// A frame's filters, or its probability tables.
struct DstTable {
  int length;
  std::array<int16_t, 128> entries;  // 0 behind the length
};

// Which of them holds where in one channel.
struct DstSegments {
  struct Segment {
    int end;  // the byte of the channel's frame where the next segment begins
    int table;
  };
  const Segment& At(int byte) const {
    const Segment* segment = segments.data();
    while (segment->end <= byte) ++segment;
    return *segment;
  }

  int count;
  std::array<Segment, 8> segments;
};

struct DstTableSet {
  std::array<DstSegments, kDstMaxChannels> channels;
  int count;
  std::array<DstTable, kDstMaxTables> tables;
};

struct DstFrameHeader {
  // Reads on behind the frame's first bit, up to the arithmetic code. Throws a
  // DstError when the frame breaks the standard's rules.
  void Read(DstBitReader& bits, int channels, int bytes_per_channel);

  DstTableSet filters;
  DstTableSet probabilities;
  // The first bits of these channels, before the filter has a past of its own,
  // are coded with a probability of one half.
  std::array<bool, kDstMaxChannels> half_probability;
};

}  // namespace playcore
