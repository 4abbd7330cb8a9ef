// Files and folders on disk.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/file_path.h"
#include "platform/base/time.h"

namespace base {

struct FileInfo {
  int64_t size;
  bool is_directory;
  Time last_modified;
};

// A descriptor that closes itself.
class ScopedFD {
 public:
  ScopedFD() = default;
  explicit ScopedFD(int fd) : fd_(fd) {}
  ScopedFD(ScopedFD&& other) noexcept : fd_(other.release()) {}
  ScopedFD& operator=(ScopedFD&& other) noexcept {
    reset(other.release());
    return *this;
  }
  ~ScopedFD() { reset(); }

  int get() const { return fd_; }
  bool is_valid() const { return fd_ >= 0; }
  [[nodiscard]] int release() {
    int fd = fd_;
    fd_ = -1;
    return fd;
  }
  void reset(int fd = -1);

 private:
  int fd_ = -1;
};

bool PathExists(const FilePath& path);
bool DirectoryExists(const FilePath& path);
bool GetFileInfo(const FilePath& path, FileInfo* info);
// With all folders on the way; true when it stands already.
bool CreateDirectory(const FilePath& path);
// True when nothing is left there. Folders go only with `recursive`.
bool DeleteFile(const FilePath& path, bool recursive = false);

// False when it is no plain file, can't be read or is longer than `limit`.
bool ReadFileToString(const FilePath& path, std::string* contents, int64_t limit = INT64_MAX);
// Writes beside the file and renames, so that it holds the old text or the new
// one, whatever happens. Its mode stays and, where the system allows it, its owner. A
// link is replaced, not the file behind it. False where anything but a file stands.
bool ReplaceFile(const FilePath& path, std::string_view contents);

// An empty file without a name in the system's temporary folder, which TMPDIR chooses: for
// large caches. It goes with its descriptor. Invalid when the system gives none.
ScopedFD CreateNamelessFile();

// All bytes, at the file's position or at an absolute one; false when the
// system refuses some.
bool WriteFully(int fd, const void* data, size_t size);
// What there is up to `size` bytes; -1 on a failure.
int64_t ReadFullyAt(int fd, void* data, size_t size, int64_t offset);

// The entries of a folder whose names match a shell pattern, whatever their
// case. Links to folders are listed and not followed.
class FileEnumerator {
 public:
  enum Kind { FILES = 1, DIRECTORIES = 2 };

  FileEnumerator(const FilePath& folder, bool recursive, int kinds, std::wstring pattern = L"*");

  // Empty at the end. Folders come in no order, one after the other.
  FilePath Next();

 private:
  void ReadFolder(const FilePath& folder);

  const bool recursive_;
  const int kinds_;
  const std::wstring pattern_;
  std::vector<FilePath> folders_;
  std::vector<FilePath> found_;
  size_t next_ = 0;
};

}  // namespace base
