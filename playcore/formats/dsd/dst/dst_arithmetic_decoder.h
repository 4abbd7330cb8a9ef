// Takes one residual bit after another out of the arithmetic code
// that fills the rest of a DST frame.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>

#include "playcore/formats/dsd/dst/dst_bit_reader.h"

namespace playcore {

class DstArithmeticDecoder {
 public:
  // The code runs from this bit to the end of the frame, and on in zeros.
  DstArithmeticDecoder(std::span<const uint8_t> frame, size_t first_bit)
      : frame_(frame), next_(first_bit / 8) {
    Refill();
    Drop(static_cast<int>(first_bit % 8));
    // No encoder begins like this, and the code would leave its range for good.
    if (code_ >> kCodeShift >= range_) throw DstError{"ERROR: Arithmetic decoding error!\n"};
  }

  // The residual bit: 1 where the prediction holds. `probability` is that of a 0, in
  // 256ths: 1 to 128.
  bool Decode(int probability) {
    const uint32_t zero_range = probability * (range_ >> 8 | (range_ >> 7 & 1));
    const uint32_t one_range = range_ - zero_range;
    const uint64_t border = static_cast<uint64_t>(one_range) << kCodeShift;
    // No branches: the processor couldn't foresee them.
    const bool residual = code_ < border;
    const uint64_t if_zero = static_cast<uint64_t>(residual) - 1;
    code_ -= border & if_zero;
    range_ = one_range + ((zero_range - one_range) & static_cast<uint32_t>(if_zero));
    const int shift = __builtin_clz(range_) - (32 - kCodeBits);
    range_ <<= shift;
    Drop(shift);
    return residual;
  }

  // The first bit of the frame that has not been looked at.
  size_t position() const { return next_ * 8 - spare_; }

 private:
  static constexpr int kCodeBits = 12;
  static constexpr int kCodeShift = 64 - kCodeBits;

  void Drop(int count) {
    code_ <<= count;
    spare_ -= count;
    if (spare_ < 0) Refill();
  }

  void Refill() {
    uint32_t word = 0;
    for (size_t i = next_; i < next_ + 4; ++i) {
      word = word << 8 | (i < frame_.size() ? frame_[i] : 0);
    }
    next_ += 4;
    code_ |= static_cast<uint64_t>(word) << (kCodeShift - 32 - spare_);
    spare_ += 32;
  }

  std::span<const uint8_t> frame_;
  size_t next_;             // byte to load
  uint64_t code_ = 0;       // in its highest bits, and what follows it below
  int spare_ = -kCodeBits;  // how many bits that follow are there
  uint32_t range_ = 4095;
};

}  // namespace playcore
