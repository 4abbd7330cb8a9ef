// Reads 7z archives.
#pragma once

#include <optional>

#include "playcore/sources/archive/extractors/fex.h"
#include "playcore/sources/archive/extractors/unpack_input.h"
#include "playcore/sources/archive/unpacking/seven_zip_archive.h"

namespace playcore {

// Folders are no entries. An entry's CRC is checked, but told as 0, as is its time.
class Zip7_Extractor : public fex_t {
 public:
  // The entry's index in the catalogue.
  int64_t FormatTell() const override { return index_; }

 private:
  ExtractError FormatOpen() override;
  ExtractError FormatNext() override { return FormatSeek(index_ + 1); }
  ExtractError FormatRewind() override { return FormatSeek(0); }
  ExtractError FormatSeek(int64_t index) override;
  void FormatClose() override;
  ExtractError FormatRead(void* buffer, int32_t count) override;

  std::optional<UnpackInput> input_;
  std::optional<unpack::SevenZipArchive> archive_;
  int64_t index_ = 0;
};

}  // namespace playcore
