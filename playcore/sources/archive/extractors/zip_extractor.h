// Reads zip archives whose entries are stored or deflated.
#pragma once

#include <vector>

#include "playcore/sources/archive/extractors/fex.h"
#include "playcore/sources/archive/extractors/inflater.h"

namespace playcore {

// Folders, and the hidden files of Unix systems, are no entries. Entries that are encrypted or
// packed in another way are listed, and fail on their first read. Zip64 is refused.
class Zip_Extractor : public fex_t {
 public:
  // The offset of the entry's header in the central directory.
  int64_t FormatTell() const override { return offset_; }

 private:
  ExtractError FormatOpen() override;
  ExtractError FormatNext() override { return FormatSeek(next_offset_); }
  ExtractError FormatRewind() override { return FormatSeek(0); }
  ExtractError FormatSeek(int64_t offset) override;
  void FormatClose() override { directory_.clear(); }
  ExtractError FormatRead(void* buffer, int32_t count) override;

  ExtractError LoadDirectory(int64_t position, int64_t size);
  ExtractError ReadLocalHeader();

  std::vector<uint8_t> directory_;  // up to the end record
  int64_t offset_ = 0;
  int64_t next_offset_ = 0;
  int64_t data_position_ = 0;  // of the current entry; 0 before its first read
  Inflater inflater_;
};

}  // namespace playcore
