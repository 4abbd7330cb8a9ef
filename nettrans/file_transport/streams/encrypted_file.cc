#include "nettrans/file_transport/streams/encrypted_file.h"

#include "platform/base/regular_file.h"

namespace zenmo_p2p {

bool EncryptedFile::Open(const base::FilePath& path) {
  file_ = base::OpenRegularFile(path);
  return is_open();
}

int64_t EncryptedFile::Size() const { return base::SizeOf(file_); }

int64_t EncryptedFile::ReadAt(void* buffer, size_t size, int64_t position) const {
  return base::ReadFullyAt(file_.get(), buffer, size, position);
}

std::shared_ptr<EncryptedFile> CreateEncryptedFile(void*) {
  return std::make_shared<EncryptedFile>();
}

}  // namespace zenmo_p2p
