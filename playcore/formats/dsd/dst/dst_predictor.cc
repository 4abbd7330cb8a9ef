#include "playcore/formats/dsd/dst/dst_predictor.h"

#include <bit>
#include <cstring>

namespace playcore {

void DstPredictor::Load(const DstTable& filter) {
  // The weights reach 8 places beyond the last: there they are 0.
  uint16_t weights[8 * kPastBytes + 8] = {};
  for (int i = 0; i < filter.length; ++i) weights[i] = static_cast<uint16_t>(filter.entries[i]);

  bytes_ = (filter.length + 7) / 8;
  for (int half = 0; half < 2 * bytes_; ++half) {
    // The same bit of the past is one place further away for each next bit.
    Sums by_bit[4];
    for (int k = 0; k < 4; ++k) std::memcpy(&by_bit[k], weights + 4 * half + k, sizeof(Sums));
    for (int value = 0; value < 16; ++value) {
      Sums sums{};
      for (int k = 0; k < 4; ++k) sums += (value >> k & 1) ? by_bit[k] : -by_bit[k];
      past_[half][value] = sums;
    }
  }

  for (int started = 1; started < 256; ++started) {
    const int known = std::bit_width(static_cast<unsigned>(started)) - 1;
    uint16_t sum = 0;
    for (int k = 0; k < known; ++k) sum += (started >> k & 1) ? weights[k] : -weights[k];
    started_[started] = sum;
  }
}

}  // namespace playcore
