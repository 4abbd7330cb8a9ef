// Builds a packet in a buffer of the caller's.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace zenmo {

class MemoryWriter {
 public:
  MemoryWriter(void* buffer, size_t capacity)
      : buffer_(static_cast<uint8_t*>(buffer)), capacity_(capacity) {}

  // Gives how many bytes had room. A gap that set_position has left becomes zeros.
  size_t Write(const void* data, size_t count) {
    const size_t begin = std::min(position_, capacity_);
    if (begin > length_) std::memset(buffer_ + length_, 0, begin - length_);
    const size_t copied = std::min(count, capacity_ - begin);
    if (copied > 0) std::memcpy(buffer_ + begin, data, copied);
    position_ += copied;
    length_ = std::max(length_, begin + copied);
    return copied;
  }

  // A value in the machine's byte order.
  template <class T>
  size_t Write(const T& value) {
    return Write(&value, sizeof(value));
  }

  // The highest position that was written.
  size_t length() const { return length_; }
  size_t position() const { return position_; }
  void set_position(size_t position) { position_ = position; }

 private:
  uint8_t* const buffer_;
  const size_t capacity_;
  size_t length_ = 0;
  size_t position_ = 0;
};

}  // namespace zenmo
