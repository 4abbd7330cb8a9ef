/*
 * Supplies the raw reads, seeks and size that CachedStream works with, for a regular file. The
 * position is kept here and handed to each read, so a seek doesn't touch the descriptor. Without a
 * valid file the object still exists, but seeks fail.
 */
#include "playcore/sources/file_stream.h"

#include "platform/base/regular_file.h"

namespace playcore {

scoped_refptr<FileStream> FileStream::Open(const base::FilePath& path) {
  HRESULT result = S_OK;
  auto stream = zenmo::Make<FileStream>(path, nullptr, &result);
  return SUCCEEDED(result) ? stream : nullptr;
}

FileStream::FileStream(const base::FilePath& path, IUnknown* outer, HRESULT* result)
    : CachedStream(outer) {
  if (FAILED(*result)) return;
  file_ = base::OpenRegularFile(path);
  *result = file_.is_valid() ? S_OK : E_FAIL;
}

int64_t FileStream::RawRead(void* buffer, int64_t size) {
  int64_t read = base::ReadFullyAt(file_.get(), buffer, size, raw_position_);
  // Neither a failure nor an end of file moves the position, so a later read tries the same place
  // again.
  if (read > 0) raw_position_ += read;
  return read;
}

int64_t FileStream::RawSeek(int64_t position) {
  // A position beyond the present end is accepted.
  if (position < 0 || !file_.is_valid()) return -1;
  return raw_position_ = position;
}

int64_t FileStream::RawSize() { return base::SizeOf(file_); }

}  // namespace playcore
