// A ring of bytes with a fixed capacity. Its owner guards it.
#pragma once

#include <algorithm>
#include <memory>

namespace zenmo {

class RingBuffer {
 public:
  explicit RingBuffer(int capacity)
      : capacity_(capacity), data_(std::make_unique<char[]>(capacity)) {}

  // Both take as much as fits or is there, and answer how much that was.
  int Write(const void* source, int size);
  int Read(void* target, int size);

  // Without what was written last.
  void ShortenTo(int size) { used_ = std::min(used_, size); }

  int Used() const { return used_; }
  int Free() const { return capacity_ - used_; }
  void Reset() { read_ = used_ = 0; }

 private:
  int capacity_;
  std::unique_ptr<char[]> data_;
  int read_ = 0;
  int used_ = 0;
};

}  // namespace zenmo
