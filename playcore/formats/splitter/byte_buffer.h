// An array of bytes that is written and read from front to back.
#pragma once

#include <cstdint>
#include <memory>

namespace playcore {

class ByteBuffer {
 public:
  ByteBuffer() = default;
  ByteBuffer(const ByteBuffer&) = delete;
  ByteBuffer& operator=(const ByteBuffer&) = delete;

  // Holds a copy, ready to be read.
  void Assign(const void* data, int32_t length);
  // Makes room for `length` bytes and goes back to the front; old contents are
  // worth nothing after that. 0 or less means all the room there is.
  void Reset(int32_t length);

  // Where the next bytes go, or come from, and leaves the rest to the caller:
  // a second call answers null until Reset.
  uint8_t* TakeWritable();
  const uint8_t* TakeReadable();

  const uint8_t* data() const { return data_.get(); }
  int32_t length() const { return length_; }
  // What TakeReadable has not handed out.
  int32_t remaining() const { return length_ - read_; }

 private:
  std::unique_ptr<uint8_t[]> data_;
  int32_t capacity_ = 0;
  int32_t length_ = 0;
  int32_t written_ = 0;
  int32_t read_ = 0;
};

}  // namespace playcore
