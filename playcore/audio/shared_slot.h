// A pointer that an audio thread reads while other threads replace it.
//
// Neither side ever sleeps in the kernel: readers count themselves in while
// they copy the pointer, a writer waits for none and shuts them out for the
// length of one swap.
#pragma once

#include <atomic>
#include <cstdint>
#include <thread>
#include <utility>

namespace playcore {

// Pointer holds a reference: scoped_refptr, std::shared_ptr, std::weak_ptr.
template <class Pointer>
class SharedSlot {
 public:
  SharedSlot() = default;
  explicit SharedSlot(Pointer pointer) : pointer_(std::move(pointer)) {}

  Pointer Get() const {
    int32_t readers = state_.load(std::memory_order_relaxed);
    while (readers == kWriting ||
           !state_.compare_exchange_weak(readers, readers + 1, std::memory_order_acquire)) {
      if (readers == kWriting) {
        std::this_thread::yield();
        readers = state_.load(std::memory_order_relaxed);
      }
    }
    Pointer copy = pointer_;
    state_.fetch_sub(1, std::memory_order_release);
    return copy;
  }

  // The pointer held until now is dropped after the swap, on this thread.
  void Set(Pointer pointer) {
    int32_t free = 0;
    while (!state_.compare_exchange_weak(free, kWriting, std::memory_order_acquire)) {
      std::this_thread::yield();
      free = 0;
    }
    std::swap(pointer_, pointer);
    state_.store(0, std::memory_order_release);
  }

 private:
  static constexpr int32_t kWriting = -1;

  mutable std::atomic<int32_t> state_{0};  // the number of readers, or kWriting
  Pointer pointer_;
};

}  // namespace playcore
