// The entries of a 7z archive, and their bytes.
#pragma once

#include <optional>
#include <vector>

#include "playcore/sources/archive/unpacking/libarchive_reader.h"
#include "playcore/sources/archive/unpacking/unpacker.h"

namespace unpack {

// The library checks each entry's CRC, and doesn't tell it. One thread at a time.
class SevenZipArchive : private Unpacker {
 public:
  using Entry = LibarchiveReader::Entry;

  // `input` outlives the archive.
  explicit SevenZipArchive(Input* input) : Unpacker(input) {}

  // Reads the catalogue.
  Status Open();
  // Folders too.
  const std::vector<Entry>& entries() const { return entries_; }

  // To the first byte of an entry.
  Status Start(size_t entry);
  using Unpacker::Read;

 private:
  Status OpenAt(size_t entry) override;
  Status StepTo(size_t) override { return reader_->Step(); }
  Status Decode(void* buffer, int count) override { return reader_->Read(buffer, count); }
  int64_t SizeOf(size_t entry) const override { return entries_[entry].size; }

  std::vector<Entry> entries_;
  std::optional<LibarchiveReader> reader_;
  size_t started_ = 0;  // the entry that was asked for last
};

}  // namespace unpack
