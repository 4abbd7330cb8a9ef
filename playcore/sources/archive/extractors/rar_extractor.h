// Reads RAR archives.
#pragma once

#include <optional>

#include "playcore/sources/archive/extractors/fex.h"
#include "playcore/sources/archive/extractors/unpack_input.h"
#include "playcore/sources/archive/unpacking/rar/rar_archive.h"

namespace playcore {

// Folders, links and entries of unknown versions are no entries. Those that are encrypted, split
// over volumes, or packed in a way that the libraries lack are listed, and fail on their first
// read. An archive with encrypted headers doesn't open.
class Rar_Extractor : public fex_t {
 public:
  // The position of the entry's header in the file.
  int64_t FormatTell() const override { return current().position; }
  // Whether reading the current entry means unpacking it.
  bool NeedsUnpacking() const {
    return !current().is_stored && current().refusal == unpack::Status::kOk;
  }

 private:
  ExtractError FormatOpen() override;
  ExtractError FormatNext() override { return SelectFrom(index_ + 1); }
  ExtractError FormatRewind() override { return SelectFrom(0); }
  ExtractError FormatSeek(int64_t position) override;
  void FormatClose() override;
  ExtractError FormatRead(void* buffer, int32_t count) override;

  ExtractError SelectFrom(size_t index);
  const unpack::RarEntry& current() const { return archive_->entries()[index_]; }

  std::optional<UnpackInput> input_;
  std::optional<unpack::RarArchive> archive_;
  size_t index_ = 0;
};

}  // namespace playcore
