#include "playcore/sources/file_stream.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace playcore {

scoped_refptr<FileStream> FileStream::Open(const base::FilePath& path) {
  HRESULT result = S_OK;
  auto stream = zenmo::Make<FileStream>(path, nullptr, &result);
  return SUCCEEDED(result) ? stream : nullptr;
}

FileStream::FileStream(const base::FilePath& path, IUnknown* outer, HRESULT* result)
    : CachedStream(outer) {
  // A pipe without a writer would block the caller: it is no file to play.
  file_.reset(open(path.AsUTF8().c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat status;
  if (fstat(file_.get(), &status) != 0 || !S_ISREG(status.st_mode)) file_.reset();
  *result = file_.is_valid() ? S_OK : E_FAIL;
}

int64_t FileStream::RawRead(void* buffer, int64_t size) {
  int64_t read = base::ReadFullyAt(file_.get(), buffer, size, raw_position_);
  if (read > 0) raw_position_ += read;
  return read;
}

int64_t FileStream::RawSeek(int64_t position) {
  if (position < 0 || !file_.is_valid()) return -1;
  return raw_position_ = position;
}

int64_t FileStream::RawSize() {
  struct stat status;
  return fstat(file_.get(), &status) == 0 ? status.st_size : 0;
}

}  // namespace playcore
