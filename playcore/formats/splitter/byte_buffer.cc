/*
 * Keeps one array that grows but never shrinks, and hands out its unwritten or unread part as a
 * whole.
 */
#include "playcore/formats/splitter/byte_buffer.h"

#include <cstring>

namespace playcore {

void ByteBuffer::Assign(const void* data, int32_t length) {
  Reset(length);
  // Reset takes 0 as all the room there is; without this line an empty assignment would offer old
  // bytes for reading.
  length_ = length > 0 ? length : 0;
  if (length_ > 0) std::memcpy(TakeWritable(), data, length_);
}

void ByteBuffer::Reset(int32_t length) {
  if (length > capacity_) {
    data_ = std::make_unique_for_overwrite<uint8_t[]>(length);
    capacity_ = length;
  }
  length_ = length > 0 ? length : capacity_;
  written_ = 0;
  read_ = 0;
}

uint8_t* ByteBuffer::TakeWritable() {
  if (written_ >= length_) return nullptr;
  uint8_t* from = data_.get() + written_;
  written_ = length_;
  return from;
}

const uint8_t* ByteBuffer::TakeReadable() {
  if (read_ >= length_) return nullptr;
  const uint8_t* from = data_.get() + read_;
  read_ = length_;
  return from;
}

}  // namespace playcore
