/*
 * Lets an encoder read, write and seek in a file through one descriptor, whose single position all
 * three share. Opening keeps the old contents, and clearing them is a step of its own.
 */
#include "codecs/path_file.h"

#include <fcntl.h>
#include <unistd.h>

namespace codecs {

scoped_refptr<PathFile> PathFile::Open(const base::FilePath& path) {
  base::ScopedFD file(open(path.AsUTF8().c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666));
  return file.is_valid() ? zenmo::Make<PathFile>(std::move(file)) : nullptr;
}

// The position stays where it is, so this belongs before the first write.
bool PathFile::Clear() { return ftruncate(file_.get(), 0) == 0; }

// All or nothing: a short read returns -1 before the position is moved on.
int PathFile::Read(void* buffer, int length) {
  const off_t position = lseek(file_.get(), 0, SEEK_CUR);
  if (base::ReadFullyAt(file_.get(), buffer, length, position) != length) return -1;
  lseek(file_.get(), length, SEEK_CUR);
  return 0;
}

int PathFile::Write(const void* buffer, int length) {
  return base::WriteFully(file_.get(), buffer, length) ? 0 : -1;
}

int PathFile::Seek(int64_t offset, int origin, int64_t* new_position) {
  *new_position = lseek(file_.get(), offset, origin);
  return 0;
}

}  // namespace codecs
