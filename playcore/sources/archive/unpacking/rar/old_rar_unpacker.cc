#include "playcore/sources/archive/unpacking/rar/old_rar_unpacker.h"

#include <sys/mman.h>
#include <unarr.h>

#include <mutex>
#include <optional>

#include "platform/base/encodings.h"
#include "platform/base/regular_file.h"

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

OldRarUnpacker::File::File(const std::string& path, const std::vector<int64_t>& hidden) {
  stream = hidden.empty() ? ar_open_file(path.c_str()) : OpenWithout(path, hidden);
  if (stream) archive = ar_open_rar_archive(stream);
}

OldRarUnpacker::File::~File() {
  if (archive) ar_close_archive(archive);
  if (stream) ar_close(stream);
  if (view) munmap(view, view_size);
}

// Turns the entries into extras, which the library passes over, in a view of the file that only
// we see. If the file is cut short meanwhile, reading on is a processor fault.
ar_stream* OldRarUnpacker::File::OpenWithout(const std::string& path,
                                             const std::vector<int64_t>& hidden) {
  constexpr int kTypeOffset = 2;
  constexpr uint8_t kServiceType = 0x7A;
  const base::ScopedFD file = base::OpenRegularFile(base::FilePath::FromUTF8(path));
  const int64_t size = base::SizeOf(file);
  if (size <= hidden.back() + kTypeOffset) return nullptr;
  void* const mapped =
      mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_NORESERVE, file.get(), 0);
  if (mapped == MAP_FAILED) return nullptr;
  view = mapped;
  view_size = size;
  for (int64_t position : hidden) {
    static_cast<uint8_t*>(view)[position + kTypeOffset] = kServiceType;
  }
  return ar_open_memory(view, view_size);
}

OldRarUnpacker::OldRarUnpacker(Input* input, const RarHeaders* headers)
    : Unpacker(input), entries_(headers->entries) {
  std::vector<int64_t> stored;  // since the packed entry before
  for (const RarEntry& entry : entries_) {
    if (entry.is_packed()) {
      if (entry.is_solid) hidden_.insert(hidden_.end(), stored.begin(), stored.end());
      stored.clear();
    } else if (entry.has_content) {
      stored.push_back(entry.position);
    }
  }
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
  file_ = std::make_unique<File>(input_.path(), hidden_);
  if (!file_->archive) return Status::kCannotOpen;
  return GoTo(file_->archive, entries_[entry]) ? Status::kOk : Status::kCorrupt;
}

// Only the step to the very next header keeps the dictionary. The library passes over folders and
// hidden entries.
Status OldRarUnpacker::StepTo(size_t entry) {
  if (!entries_[entry].is_packed()) return Status::kOk;
  const std::lock_guard lock(g_header_mutex);
  const bool arrived = ar_parse_entry(file_->archive) &&
                       ar_entry_get_offset(file_->archive) == entries_[entry].position;
  return arrived ? Status::kOk : Status::kCorrupt;
}

Status OldRarUnpacker::Decode(void* buffer, int count) {
  return ar_entry_uncompress(file_->archive, buffer, count) ? Status::kOk : Status::kCorrupt;
}

int64_t OldRarUnpacker::SizeOf(size_t entry) const {
  return entries_[entry].is_packed() ? entries_[entry].size : 0;
}

}  // namespace unpack
