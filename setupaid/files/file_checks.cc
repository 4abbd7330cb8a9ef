#include "setupaid/files/file_checks.h"

#include <fcntl.h>
#include <signal.h>
#include <zlib.h>

#include <cerrno>
#include <filesystem>
#include <vector>

#include "platform/base/regular_file.h"
#include "platform/win32/file_version.h"

namespace setupaid {

int GetFileVersionNumber(const base::FilePath& path) {
  const auto fields = GetFileVersion(path).value_or(FileVersion()).fields;
  return (fields[0] * 10 + fields[1]) * 100 + fields[2];
}

std::wstring GetFileVersionText(const base::FilePath& path) {
  constexpr size_t kLongestText = 127;
  return GetFileVersion(path).value_or(FileVersion()).text.substr(0, kLongestText);
}

base::ScopedFD OpenWithoutSharing(const base::FilePath& path, int access) {
  // Without O_NONBLOCK it would wait for a named pipe, or for somebody's lease.
  base::ScopedFD file(open(path.AsUTF8().c_str(), access | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
  // Another's open signals the holder of a lease. SIGIO would kill it; SIGURG is ignored.
  if (file.is_valid() && fcntl(file.get(), F_SETSIG, SIGURG) == 0 &&
      fcntl(file.get(), F_SETLEASE, F_WRLCK) != 0 && errno == EAGAIN) {
    file.reset();
  }
  return file;
}

bool CanWriteExclusively(const base::FilePath& path) {
  return OpenWithoutSharing(path, O_WRONLY).is_valid();
}

base::FilePath BehindLinks(const base::FilePath& path) {
  std::error_code error;
  const std::string target = std::filesystem::canonical(path.AsUTF8(), error).string();
  return error ? path : base::FilePath::FromUTF8(target);
}

bool FileCrcMatches(const base::FilePath& path, std::wstring_view crc) {
  const base::ScopedFD file = base::OpenRegularFile(path);
  if (!file.is_valid()) return false;
  std::vector<Bytef> block(256 << 10);
  uLong sum = 0;
  int64_t size = 0;
  while (const int64_t got = base::ReadFullyAt(file.get(), block.data(), block.size(), size)) {
    if (got < 0) return false;
    sum = crc32_z(sum, block.data(), got);
    size += got;
  }
  return size > 0 && std::to_wstring(sum) == crc;
}

}  // namespace setupaid
