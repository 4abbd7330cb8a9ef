// A song file that might be an encrypted container. No header and no cipher is known here, so
// each file counts as plain and its bytes come as they are. One thread at a time uses it.
#pragma once

#include <memory>

#include "platform/base/files.h"

namespace zenmo_p2p {

class EncryptedFile {
 public:
  // For reading. False when the path is no regular file that can be read.
  bool Open(const base::FilePath& path);

  bool is_open() const { return file_.is_valid(); }
  // Whether the file is open and carries the container's header.
  bool IsEncrypted() const { return false; }

  // Asked each time: the file may grow. 0 unless it is open.
  int64_t Size() const;
  // Fewer bytes only at the end; -1 on a failure.
  int64_t ReadAt(void* buffer, size_t size, int64_t position) const;

 private:
  base::ScopedFD file_;
};

// One that isn't open. Without a cipher the key has no use.
std::shared_ptr<EncryptedFile> CreateEncryptedFile(void* key);

}  // namespace zenmo_p2p
