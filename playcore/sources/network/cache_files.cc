/*
 * Keeps a sliding window of a stream in files of one size, appending at the end and dropping whole
 * files at the front.
 */
#include "playcore/sources/network/cache_files.h"

#include <algorithm>

namespace playcore {

bool CacheFiles::AddFile() {
  base::ScopedFD file = base::CreateNamelessFile();
  if (!file.is_valid()) return false;
  files_.push_back(std::move(file));
  return true;
}

bool CacheFiles::Append(const void* bytes, int64_t size) {
  if (!base::WriteFully(files_.back().get(), bytes, size)) return false;
  end_ += size;
  return true;
}

int64_t CacheFiles::ReadAt(int64_t position, void* buffer, int64_t size) const {
  const int64_t offset = position % file_size_;
  // With files of 100 bytes, begin_ 100 and end_ 250, 80 bytes from 150 are cut to 50, where the
  // first file ends.
  size = std::min({size, end_ - position, file_size_ - offset});
  const base::ScopedFD& file = files_[(position - begin_) / file_size_];
  return base::ReadFullyAt(file.get(), buffer, size, offset) == size ? size : -1;
}

void CacheFiles::DropBefore(int64_t position) {
  // The newest file stays, since Append writes to files_.back().
  while (files_.size() > 1 && position >= begin_ + file_size_) {
    files_.pop_front();
    begin_ += file_size_;
  }
}

}  // namespace playcore
