#include "soundgrade/mapped_file.h"

#include <sys/mman.h>

#include "platform/base/regular_file.h"

namespace soundgrade {

MappedFile::MappedFile(const base::FilePath& path) {
  const base::ScopedFD file = base::OpenRegularFile(path);
  const int64_t size = base::SizeOf(file);
  if (size <= 0) return;
  void* const view = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file.get(), 0);
  if (view == MAP_FAILED) return;
  data_ = view;
  size_ = size;
}

MappedFile::~MappedFile() {
  if (data_) munmap(data_, size_);
}

}  // namespace soundgrade
