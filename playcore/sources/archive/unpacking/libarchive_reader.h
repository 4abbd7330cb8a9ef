// One pass of libarchive over an archive of one format.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "playcore/sources/archive/unpacking/input.h"

struct archive;

namespace unpack {

// Useless after any failure: the library would give wrong bytes for the next entry.
class LibarchiveReader {
 public:
  enum class Format { kRar5, kSevenZip };
  struct Entry {
    std::string name;  // UTF-8
    int64_t size = 0;
    bool is_folder = false;
  };

  // `input` outlives the reader.
  explicit LibarchiveReader(Input* input);
  LibarchiveReader(const LibarchiveReader&) = delete;
  LibarchiveReader& operator=(const LibarchiveReader&) = delete;

  Status Open(Format format);
  // False at the end and after a failure, which `*status` tells apart.
  bool Next(Entry* entry, Status* status);
  // To the next entry, which must be there.
  Status Step();
  // All bytes or a failure.
  Status Read(void* buffer, int count);

 private:
  int64_t Fill(const void** bytes);
  int64_t Seek(int64_t offset, int origin);
  Status Failure() const;

  Input& input_;
  int64_t position_ = 0;
  bool input_failed_ = false;
  std::vector<char> buffer_ = std::vector<char>(kPieceSize);
  const std::unique_ptr<archive, int (*)(archive*)> handle_;
};

}  // namespace unpack
