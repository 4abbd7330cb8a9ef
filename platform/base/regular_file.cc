#include "platform/base/regular_file.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace base {

ScopedFD OpenRegularFile(const FilePath& path) {
  // Without O_NONBLOCK a named pipe would hold up the caller until somebody writes.
  ScopedFD file(open(path.AsUTF8().c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat status;
  if (fstat(file.get(), &status) != 0 || !S_ISREG(status.st_mode)) file.reset();
  return file;
}

int64_t SizeOf(const ScopedFD& file) {
  struct stat status;
  return fstat(file.get(), &status) == 0 ? status.st_size : 0;
}

}  // namespace base
