#include "soundgrade/mapped_file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>

#include "platform/base/files.h"

namespace soundgrade {

MappedFile::MappedFile(const base::FilePath& path) {
  // Opening a pipe would wait for its writer.
  const base::ScopedFD file(open(path.AsUTF8().c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat status;
  if (fstat(file.get(), &status) != 0 || !S_ISREG(status.st_mode) || status.st_size <= 0) return;
  void* const view = mmap(nullptr, status.st_size, PROT_READ, MAP_PRIVATE, file.get(), 0);
  if (view == MAP_FAILED) return;
  data_ = view;
  size_ = status.st_size;
}

MappedFile::~MappedFile() {
  if (data_) munmap(data_, size_);
}

}  // namespace soundgrade
