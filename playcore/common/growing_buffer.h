// Scratch space that is allocated only when a block is larger than any before.
#pragma once

#include <cstddef>
#include <memory>

namespace playcore {

template <class T>
class GrowingBuffer {
 public:
  // Room for `count` elements. A larger room than before has no contents.
  T* Reserve(size_t count) {
    if (count > capacity_) {
      data_ = std::make_unique<T[]>(count);
      capacity_ = count;
    }
    return data_.get();
  }
  T* get() const { return data_.get(); }

 private:
  std::unique_ptr<T[]> data_;
  size_t capacity_ = 0;
};

}  // namespace playcore
