// Reads fixed-size values out of a packet, whatever its real length.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace zenmo {

class MemoryReader {
 public:
  MemoryReader(const void* data, size_t size)
      : data_(static_cast<const uint8_t*>(data)), size_(size) {}

  // Gives how many bytes there were; zeros stand for the others. The position moves
  // by `count` either way.
  size_t Read(void* out, size_t count) {
    const size_t copied = position_ < size_ ? std::min(count, size_ - position_) : 0;
    if (copied > 0) std::memcpy(out, data_ + position_, copied);
    if (copied < count) std::memset(static_cast<uint8_t*>(out) + copied, 0, count - copied);
    position_ += count;
    return copied;
  }

  // A value in the machine's byte order.
  template <class T>
  T Read() {
    T value;
    Read(&value, sizeof(value));
    return value;
  }

  size_t position() const { return position_; }
  void set_position(size_t position) { position_ = position; }

 private:
  const uint8_t* const data_;
  const size_t size_;
  size_t position_ = 0;
};

}  // namespace zenmo
