// The encrypt-file object. Its interface has no operation that could open the file.
#pragma once

#include "common/unknown.h"
#include "nettrans/file_transport/streams/encrypted_file.h"
#include "nettrans/include/file_streams.h"

namespace zenmo_p2p {

class EncryptFileInstance : public zenmo::Implements<IEncryptFile> {
 public:
  explicit EncryptFileInstance(void* key) : file_(CreateEncryptedFile(key)) {}

 private:
  const std::shared_ptr<EncryptedFile> file_;
};

}  // namespace zenmo_p2p
