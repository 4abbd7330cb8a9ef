// A file's bytes without a copy of them: an album in one file has gigabytes.
#pragma once

#include <cstdint>

#include "platform/base/file_path.h"

namespace soundgrade {

class MappedFile {
 public:
  explicit MappedFile(const base::FilePath& path);
  MappedFile(const MappedFile&) = delete;
  MappedFile& operator=(const MappedFile&) = delete;
  ~MappedFile();

  // Null when the path is no plain file, is empty or can't be read.
  const void* data() const { return data_; }
  int64_t size() const { return size_; }

 private:
  void* data_ = nullptr;
  int64_t size_ = 0;
};

}  // namespace soundgrade
