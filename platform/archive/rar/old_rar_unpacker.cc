#include "platform/archive/rar/old_rar_unpacker.h"

#include <unarr.h>

#include <mutex>
#include <optional>

#include "platform/base/encodings.h"

namespace unpack {
namespace {

// The library converts each header's time with gmtime, whose result all threads share.
std::mutex g_header_mutex;

// False too when the library has passed over that header to a later one.
bool GoTo(ar_archive* archive, const RarEntry& entry) {
  const std::lock_guard lock(g_header_mutex);
  return ar_parse_entry_at(archive, entry.position) &&
         ar_entry_get_offset(archive) == entry.position;
}

}  // namespace

OldRarUnpacker::File::File(const std::string& path)
    : stream(ar_open_file(path.c_str())), archive(stream ? ar_open_rar_archive(stream) : nullptr) {}

OldRarUnpacker::File::~File() {
  if (archive) ar_close_archive(archive);
  if (stream) ar_close(stream);
}

void OldRarUnpacker::DecodeNames(const std::string& path, RarHeaders* headers) {
  std::optional<File> file;
  for (RarEntry& entry : headers->entries) {
    // The library would read the other names as code page 437.
    if (!entry.has_unicode_name || !entry.has_content) continue;
    if (!file) file.emplace(path);
    if (!file->archive || !GoTo(file->archive, entry)) continue;
    if (const char* name = ar_entry_get_name(file->archive)) {
      entry.wide_name = base::UTF8ToWide(name);
    }
  }
}

Status OldRarUnpacker::OpenAt(size_t entry) {
  file_ = std::make_unique<File>(input_.path());
  if (!file_->archive) return Status::kCannotOpen;
  return GoTo(file_->archive, entries_[entry]) ? Status::kOk : Status::kCorrupt;
}

// Only the step to the very next header keeps the dictionary. The library passes over folders.
Status OldRarUnpacker::StepTo(size_t entry) {
  if (!entries_[entry].has_content) return Status::kOk;
  const std::lock_guard lock(g_header_mutex);
  const bool arrived = ar_parse_entry(file_->archive) &&
                       ar_entry_get_offset(file_->archive) == entries_[entry].position;
  return arrived ? Status::kOk : Status::kCorrupt;
}

Status OldRarUnpacker::Decode(void* buffer, int count) {
  return ar_entry_uncompress(file_->archive, buffer, count) ? Status::kOk : Status::kCorrupt;
}

int64_t OldRarUnpacker::SizeOf(size_t entry) const {
  return entries_[entry].has_content ? entries_[entry].size : 0;
}

}  // namespace unpack
