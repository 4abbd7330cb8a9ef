/*
 * Lists the entries of an archive without its folders, and unpacks the current one in order from
 * its start.
 */
#include "playcore/sources/archive/extractors/zip7_extractor.h"

#include "platform/base/encodings.h"

namespace playcore {

ExtractError Zip7_Extractor::FormatOpen() {
  archive_.emplace(&input_.emplace(this, &reader()));
  if (ExtractError error = input_->TextOf(archive_->Open())) return error;
  return FormatRewind();
}

// Stops at the first entry from index on that isn't a folder: with folders at 0 and 1 and a file
// at 2, index 0 leads to 2. If there is none, no entry is set.
ExtractError Zip7_Extractor::FormatSeek(int64_t index) {
  for (index_ = index; index_ < std::ssize(archive_->entries()); ++index_) {
    const auto& entry = archive_->entries()[index_];
    if (entry.is_folder) continue;
    SetEntry({.name = entry.name, .wide_name = base::UTF8ToWide(entry.name), .size = entry.size});
    break;
  }
  return nullptr;
}

void Zip7_Extractor::FormatClose() {
  archive_.reset();
  input_.reset();
}

ExtractError Zip7_Extractor::FormatRead(void* buffer, int32_t count) {
  // The entry isn't marked seekable, so a way back also comes through 0 and starts anew.
  if (entry_position() == 0) {
    if (ExtractError error = input_->TextOf(archive_->Start(index_))) return error;
  }
  return input_->TextOf(archive_->Read(buffer, count));
}

}  // namespace playcore
