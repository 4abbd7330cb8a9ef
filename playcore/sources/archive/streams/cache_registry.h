// The unpacked bytes of the five entries that were cached last, so that a song which is opened
// again soon isn't unpacked again.
#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <string>

#include "platform/base/files.h"

namespace playcore {

// What tells one entry from all others, and from itself in a file that has changed.
struct CacheKey {
  base::FilePath archive_path;
  int64_t archive_size = 0;
  base::Time archive_time;
  int64_t entry_position = 0;
  uint32_t entry_crc = 0;

  bool operator==(const CacheKey&) const = default;
};

// A nameless temporary file that grows with what is unpacked, and goes with the object. Any thread
// reads and writes; two readers that unpack the same entry write the same bytes.
class Cache {
 public:
  Cache(CacheKey key, base::ScopedFD file) : key_(std::move(key)), file_(std::move(file)) {}

  const CacheKey& key() const { return key_; }
  bool is_complete() const { return is_complete_; }
  void MarkComplete() { is_complete_ = true; }

  // All bytes or false.
  bool Read(int64_t position, void* buffer, int64_t count) const;
  bool Write(int64_t position, const void* bytes, int64_t count);
  // Whether the disk has room for the file to grow to this size.
  bool CanGrowTo(int64_t size) const;

 private:
  const CacheKey key_;
  const base::ScopedFD file_;
  std::atomic<bool> is_complete_{false};
};

// Any thread.
class CacheRegistry {
 public:
  static constexpr size_t kCapacity = 5;
  static constexpr int64_t kLargestEntry = INT32_MAX;

  // The one of the process.
  static CacheRegistry* Get();

  // The entry's cache, a new one if need be. Caches that no reader holds make room for it on the
  // disk. Null when the entry is too large or doesn't fit, or no file can be made.
  std::shared_ptr<Cache> Lookup(const CacheKey& key, int64_t entry_size);

 private:
  bool MakeRoom(const Cache& cache, int64_t size);

  std::mutex mutex_;
  std::deque<std::shared_ptr<Cache>> caches_;  // the oldest first
};

}  // namespace playcore
