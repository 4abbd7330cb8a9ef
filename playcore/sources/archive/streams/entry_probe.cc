/*
 * Reads an entry in any order and charges each read to a shared budget. Seekable entries are read
 * in place; others are unpacked forward into unpacked_ and served from there.
 */
#include "playcore/sources/archive/streams/entry_probe.h"

#include <algorithm>

namespace playcore {

int64_t EntryProbe::RawRead(void* buffer, int64_t size) {
  size = std::clamp<int64_t>(extractor_.size() - next_, 0, size);
  // With 40,000 bytes unpacked, reading 1000 at 100,000 unpacks and costs 61,000; reading them
  // again costs 1000.
  const int64_t unpacked_size = std::max<int64_t>(next_ + size - unpacked_size_, 0);
  const int64_t cost = extractor_.is_seekable() ? size : std::max(size, unpacked_size);
  // A refused read changes neither the budget nor the position.
  if (cost > budget_) return -1;
  budget_ -= cost;

  bool is_read;
  if (extractor_.is_seekable()) {
    auto count = static_cast<int32_t>(size);
    is_read = !extractor_.SeekInEntry(next_) && !extractor_.ReadAvail(buffer, &count);
  } else {
    is_read = UnpackTo(next_ + size) && unpacked_.Read(next_, buffer, size);
  }
  if (!is_read) return -1;
  next_ += size;
  return size;
}

bool EntryProbe::UnpackTo(int64_t end) {
  std::vector<char> piece(kCapacity);
  while (unpacked_size_ < end) {
    int32_t count = static_cast<int32_t>(std::min<int64_t>(end - unpacked_size_, kCapacity));
    if (extractor_.ReadAvail(piece.data(), &count) ||
        !unpacked_.Write(unpacked_size_, piece.data(), count)) {
      return false;
    }
    unpacked_size_ += count;
  }
  return true;
}

}  // namespace playcore
