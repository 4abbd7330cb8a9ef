#include "peerhost/process/mapped_record_file.h"

#include <fcntl.h>
#include <sys/mman.h>

#include <cstring>

#include "common/little_endian.h"
#include "platform/base/files.h"

namespace {

constexpr uint16_t kFormat = 9;

}  // namespace

bool MappedRecordFile::Open(const base::FilePath& path) {
  Close();
  base::CreateDirectory(path.DirName());
  const base::ScopedFD file(open(path.AsUTF8().c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644));
  // A part that the disk has no room for would fault at the first write.
  if (posix_fallocate(file.get(), 0, kSize) != 0) return false;
  void* const view = mmap(nullptr, kSize, PROT_READ | PROT_WRITE, MAP_SHARED, file.get(), 0);
  if (view == MAP_FAILED) return false;

  view_ = static_cast<uint8_t*>(view);
  previous_.assign(reinterpret_cast<const char*>(view_), kSize);
  if (zenmo::ReadLittleEndian<uint16_t>(view_) != kFormat) {
    std::memset(view_, 0, kSize);
    zenmo::WriteLittleEndian(view_, kFormat);
  }
  return true;
}

void MappedRecordFile::Flush() {
  if (view_) msync(view_, kSize, MS_SYNC);
}

void MappedRecordFile::Close() {
  if (!view_) return;
  Flush();
  munmap(view_, kSize);
  view_ = nullptr;
  previous_.clear();
}
