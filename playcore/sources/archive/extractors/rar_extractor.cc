/*
 * Shows the listed entries of a RAR archive to the base class. Opening, stepping and seeking all
 * end in SelectFrom, which passes over what IsListed turns down; reads then go by index and
 * position. The archive is built on the input, so closing drops the archive first.
 */
#include "playcore/sources/archive/extractors/rar_extractor.h"

#include <algorithm>

namespace playcore {
namespace {

bool IsListed(const unpack::RarEntry& entry) {
  return entry.has_content && (entry.version == 0 || (entry.version >= 13 && entry.version <= 29));
}

}  // namespace

ExtractError Rar_Extractor::FormatOpen() {
  archive_.emplace(&input_.emplace(this, &reader()));
  if (ExtractError error = input_->TextOf(archive_->Open())) return error;
  return FormatRewind();
}

ExtractError Rar_Extractor::FormatSeek(int64_t position) {
  const auto& entries = archive_->entries();
  // Needs the entries in rising order of position. With headers at 20, 500 and 900, position 500
  // finds the second and 501 the third.
  const auto found = std::ranges::lower_bound(entries, position, {}, &unpack::RarEntry::position);
  return SelectFrom(found - entries.begin());
}

void Rar_Extractor::FormatClose() {
  archive_.reset();
  input_.reset();
}

ExtractError Rar_Extractor::FormatRead(void* buffer, int32_t count) {
  return input_->TextOf(archive_->Read(index_, entry_position(), buffer, count));
}

ExtractError Rar_Extractor::SelectFrom(size_t index) {
  const auto& entries = archive_->entries();
  const auto found = std::find_if(entries.begin() + index, entries.end(), IsListed);
  // No listed entry is left: kOk makes this a plain end, and another status makes the step fail.
  if (found == entries.end()) return input_->TextOf(archive_->list_status());
  index_ = found - entries.begin();
  SetEntry({.name = found->name,
            .wide_name = found->wide_name,
            .size = found->size,
            .dos_time = found->dos_time == UINT32_MAX ? 0 : found->dos_time,
            .crc = found->crc,
            .is_seekable = found->is_stored,
            .solid_bytes_before = found->solid_bytes_before});
  return nullptr;
}

}  // namespace playcore
