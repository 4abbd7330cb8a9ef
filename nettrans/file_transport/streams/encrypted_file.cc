#include "nettrans/file_transport/streams/encrypted_file.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace zenmo_p2p {

bool EncryptedFile::Open(const base::FilePath& path) {
  // A named pipe would hold up the caller until somebody writes.
  file_.reset(open(path.AsUTF8().c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat status;
  if (fstat(file_.get(), &status) != 0 || !S_ISREG(status.st_mode)) file_.reset();
  return is_open();
}

int64_t EncryptedFile::Size() const {
  struct stat status;
  return fstat(file_.get(), &status) == 0 ? status.st_size : 0;
}

int64_t EncryptedFile::ReadAt(void* buffer, size_t size, int64_t position) const {
  return base::ReadFullyAt(file_.get(), buffer, size, position);
}

std::shared_ptr<EncryptedFile> CreateEncryptedFile(void*) {
  return std::make_shared<EncryptedFile>();
}

}  // namespace zenmo_p2p
