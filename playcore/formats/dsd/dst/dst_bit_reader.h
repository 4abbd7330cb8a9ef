// Reads a DST frame bit by bit, and says what is wrong with it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <span>
#include <string>

namespace playcore {

// Ends the decoding of a frame. The decoder prints the message and answers -1.
struct DstError {
  std::string message;
  FILE* stream = stderr;
};

class DstBitReader {
 public:
  explicit DstBitReader(std::span<const uint8_t> frame) : frame_(frame) {}

  size_t position() const { return position_; }
  size_t bits_left() const { return frame_.size() * 8 - position_; }

  // The next bits, the most significant first. Past the end of the frame there
  // are none: throws a DstError without a message.
  int Read(int count) {
    if (bits_left() < static_cast<size_t>(count)) throw DstError{};
    int value = 0;
    for (; count > 0; --count, ++position_) {
      value = value << 1 | (frame_[position_ / 8] >> (7 - position_ % 8) & 1);
    }
    return value;
  }
  bool ReadFlag() { return Read(1) != 0; }

 private:
  const std::span<const uint8_t> frame_;
  size_t position_ = 0;
};

}  // namespace playcore
