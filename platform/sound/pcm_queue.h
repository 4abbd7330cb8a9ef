// Bytes between two threads, without a lock.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstring>
#include <vector>

#include "platform/win32/types.h"

namespace sound {

// One thread writes, one reads. Clear and Reserve need both to be still.
class PcmQueue {
 public:
  void Reserve(size_t capacity) {
    std::vector<BYTE> kept(size());
    Read(kept.data(), kept.size());
    memory_.resize(capacity);
    Clear();
    Write(kept.data(), kept.size());
  }
  void Clear() { written_ = read_ = 0; }

  size_t capacity() const { return memory_.size(); }
  size_t size() const { return written_ - read_; }

  // The caller has made sure that there is room.
  void Write(const void* data, size_t bytes) {
    if (bytes == 0) return;
    const size_t at = written_ % capacity();
    const size_t first = std::min(bytes, capacity() - at);
    std::memcpy(memory_.data() + at, data, first);
    std::memcpy(memory_.data(), static_cast<const BYTE*>(data) + first, bytes - first);
    written_ += bytes;
  }

  size_t Read(void* buffer, size_t bytes) {
    bytes = std::min(bytes, size());
    if (bytes == 0) return 0;
    const size_t at = read_ % capacity();
    const size_t first = std::min(bytes, capacity() - at);
    std::memcpy(buffer, memory_.data() + at, first);
    std::memcpy(static_cast<BYTE*>(buffer) + first, memory_.data(), bytes - first);
    read_ += bytes;
    return bytes;
  }

 private:
  std::vector<BYTE> memory_;
  // Counts that only grow, until Clear.
  std::atomic<size_t> written_{0};
  std::atomic<size_t> read_{0};
};

}  // namespace sound
