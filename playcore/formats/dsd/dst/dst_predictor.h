// Predicts a channel's next bits as a weighted sum of up to 128 earlier ones,
// each counted as +1 or -1.
//
// Nothing is multiplied, and most of the work is done for 8 bits at a time:
// what the finished bytes add to the sums for all bits of the next one comes
// out of tables, by half bytes. Only the bits of the byte under way are left
// for a table of their own.
#pragma once

#include <cstdint>

#include "playcore/formats/dsd/dst/dst_frame_header.h"

namespace playcore {

class DstPredictor {
 public:
  static constexpr int kPastBytes = 16;
  // One for each bit of a byte, the first one first.
  using Sums = uint16_t __attribute__((vector_size(16)));

  void Load(const DstTable& filter);

  // What the 16 bytes before `next` add.
  Sums FromPast(const uint8_t* next) const {
    Sums sums{};
    for (int i = 0; i < bytes_; ++i) {
      const uint8_t byte = next[-1 - i];
      sums += past_[2 * i][byte & 15] + past_[2 * i + 1][byte >> 4];
    }
    return sums;
  }

  // What the bits of the byte under way add: `started` is a 1 and then these.
  uint16_t FromStarted(int started) const { return started_[started]; }

 private:
  int bytes_ = 0;
  Sums past_[2 * kPastBytes][16];
  uint16_t started_[256];
};

}  // namespace playcore
