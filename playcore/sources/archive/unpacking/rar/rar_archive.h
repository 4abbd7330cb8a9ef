// The entries of a RAR archive, and their bytes.
#pragma once

#include <memory>

#include "playcore/sources/archive/unpacking/rar/rar_headers.h"
#include "playcore/sources/archive/unpacking/unpacker.h"

namespace unpack {

// The caller compares the bytes with the entry's CRC. One thread at a time.
class RarArchive {
 public:
  // `input` outlives the archive.
  explicit RarArchive(Input* input) : input_(*input) {}

  // Walks the headers. Damage behind the main header is no failure: it ends the list.
  Status Open();
  // Folders and links too, by rising position.
  const std::vector<RarEntry>& entries() const { return headers_.entries; }
  // Why the list ends early, if it does.
  Status list_status() const { return headers_.status; }

  // All bytes or a failure. A stored entry is read at any offset; a packed one at 0, or where its
  // last read has ended without a failure.
  Status Read(size_t entry, int64_t offset, void* buffer, int count);

 private:
  Input& input_;
  RarHeaders headers_;
  std::unique_ptr<Unpacker> unpacker_;
};

}  // namespace unpack
