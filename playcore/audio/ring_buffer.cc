/*
 * Copies bytes into and out of a circular store in at most two pieces: up to its end, then from
 * its start.
 */
#include "playcore/audio/ring_buffer.h"

#include <algorithm>
#include <cstring>

namespace zenmo {

int RingBuffer::Write(const void* source, int size) {
  size = std::min(size, Free());
  if (size <= 0) return 0;
  // With capacity 8, read_ 4 and used_ 2, six bytes go in as two at 6 and four at 0.
  const int write = (read_ + used_) % capacity_;
  const int first = std::min(size, capacity_ - write);
  std::memcpy(data_.get() + write, source, first);
  std::memcpy(data_.get(), static_cast<const char*>(source) + first, size - first);
  used_ += size;
  return size;
}

int RingBuffer::Read(void* target, int size) {
  size = std::min(size, used_);
  if (size <= 0) return 0;
  const int first = std::min(size, capacity_ - read_);
  std::memcpy(target, data_.get() + read_, first);
  std::memcpy(static_cast<char*>(target) + first, data_.get(), size - first);
  read_ = (read_ + size) % capacity_;
  used_ -= size;
  return size;
}

}  // namespace zenmo
