// The part of a download that is kept on the disk: the file that is being read, and the next.
#pragma once

#include <cstdint>
#include <deque>

#include "platform/base/files.h"

namespace playcore {

// File k holds the stream's bytes from k * file_size on. The files have no names, so nothing
// is left of them whatever becomes of the process. Its owner locks it.
class CacheFiles {
 public:
  explicit CacheFiles(int64_t file_size) : file_size_(file_size) {}

  // The stream's positions that are kept, and how far two files can take them.
  int64_t begin() const { return begin_; }
  int64_t end() const { return end_; }
  int64_t reach() const { return begin_ + 2 * file_size_; }

  // What the newest file still takes.
  int64_t room() const { return begin_ + std::ssize(files_) * file_size_ - end_; }
  // Whether a reader there has come into the newest file, so that another may follow.
  bool IsWithinOneFile(int64_t position) const { return end_ - position < file_size_; }
  // When there is no room. False when the system gives no file.
  bool AddFile();
  // No more than there is room for. False when the disk is full.
  bool Append(const void* bytes, int64_t size);

  // From a position that is kept, as far as its file goes. -1 for a failure.
  int64_t ReadAt(int64_t position, void* buffer, int64_t size) const;
  // Drops the files that end at or before the position, but not the newest.
  void DropBefore(int64_t position);

 private:
  const int64_t file_size_;
  std::deque<base::ScopedFD> files_;
  int64_t begin_ = 0;
  int64_t end_ = 0;
};

}  // namespace playcore
