#include "playcore/sources/archive/unpacking/libarchive_reader.h"

#include <archive.h>
#include <archive_entry.h>
#include <locale.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "platform/base/strings.h"

namespace unpack {
namespace {

// The library converts names to the thread's locale, and drops those that don't fit it.
class ScopedUtf8Locale {
 public:
  ~ScopedUtf8Locale() {
    uselocale(before_);
    if (utf8_) freelocale(utf8_);
  }

 private:
  const locale_t utf8_ = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  const locale_t before_ = uselocale(utf8_);
};

}  // namespace

LibarchiveReader::LibarchiveReader(Input* input)
    : input_(*input), handle_(archive_read_new(), archive_read_free) {}

Status LibarchiveReader::Open(Format format) {
  archive* const handle = handle_.get();
  if (!handle) return Status::kOutOfMemory;
  if (format == Format::kRar5) {
    archive_read_support_format_rar5(handle);
  } else {
    archive_read_support_format_7zip(handle);
  }
  archive_read_set_callback_data(handle, this);
  archive_read_set_read_callback(handle, [](archive*, void* self, const void** bytes) {
    return static_cast<LibarchiveReader*>(self)->Fill(bytes);
  });
  archive_read_set_seek_callback(handle, [](archive*, void* self, int64_t offset, int origin) {
    return static_cast<LibarchiveReader*>(self)->Seek(offset, origin);
  });
  if (archive_read_open1(handle) == ARCHIVE_OK) return Status::kOk;
  return input_failed_ ? Status::kInputFailed : Status::kWrongType;
}

bool LibarchiveReader::Next(Entry* entry, Status* status) {
  const ScopedUtf8Locale locale;
  archive_entry* header = nullptr;
  // When a name can't be converted and errno is ENOMEM, whatever for, the library ends the process.
  errno = 0;
  const int result = archive_read_next_header(handle_.get(), &header);
  const bool found = result == ARCHIVE_OK || result == ARCHIVE_WARN;
  *status = found || result == ARCHIVE_EOF ? Status::kOk : Failure();
  if (!found) return false;
  errno = 0;
  const char* name = archive_entry_pathname(header);
  *entry = {.name = name ? name : "",
            .size = std::max<int64_t>(archive_entry_size(header), 0),
            .is_folder = archive_entry_filetype(header) == AE_IFDIR};
  return true;
}

Status LibarchiveReader::Step() {
  Entry entry;
  Status status;
  return Next(&entry, &status) || status != Status::kOk ? status : Status::kCorrupt;
}

Status LibarchiveReader::Read(void* buffer, int count) {
  const la_ssize_t read = archive_read_data(handle_.get(), buffer, count);
  return read == count ? Status::kOk : Failure();
}

int64_t LibarchiveReader::Fill(const void** bytes) {
  const int count = static_cast<int>(std::clamp<int64_t>(input_.size() - position_, 0, kPieceSize));
  if (count > 0 && !input_.ReadAt(position_, buffer_.data(), count)) {
    input_failed_ = true;
    return ARCHIVE_FATAL;
  }
  position_ += count;
  *bytes = buffer_.data();
  return count;
}

int64_t LibarchiveReader::Seek(int64_t offset, int origin) {
  const int64_t from = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? position_ : input_.size();
  if (offset < -from || offset > input_.size() - from) return ARCHIVE_FATAL;
  return position_ = from + offset;
}

// Only its messages tell what the library can't do from what is damaged.
Status LibarchiveReader::Failure() const {
  if (input_failed_) return Status::kInputFailed;
  if (archive_errno(handle_.get()) == ENOMEM) return Status::kOutOfMemory;
  const char* message = archive_error_string(handle_.get());
  const std::string text = base::ToLowerASCII(message ? message : "");
  const bool unsupported = text.find("support") != text.npos || text.find("codec") != text.npos;
  return unsupported ? Status::kUnsupported : Status::kCorrupt;
}

}  // namespace unpack
