#include "platform/base/file_replacement.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "platform/base/numbers.h"

namespace base {

FileReplacement::FileReplacement(const FilePath& path) : target_(path.AsUTF8()) {
  struct stat old;
  const bool existed = stat(target_.c_str(), &old) == 0;
  // A device or a named pipe would give way to the file.
  if (existed && !S_ISREG(old.st_mode)) return;
  const mode_t mode = existed ? old.st_mode & 0777 : 0666;
  do {
    // A short name: that of the file may be as long as names can be.
    beside_ = path.DirName().AsUTF8() + "/.new-" + std::to_string(RandInt(0, INT32_MAX));
    file_.reset(open(beside_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
  } while (!file_.is_valid() && errno == EEXIST);
  if (!file_.is_valid()) {
    beside_.clear();
  } else if (existed) {
    // Only root may give files away. The mode comes second, as a new owner clears some of it.
    [[maybe_unused]] const int given = fchown(file_.get(), old.st_uid, old.st_gid);
    if (fchmod(file_.get(), mode) != 0) file_.reset();
  }
}

FileReplacement::~FileReplacement() {
  if (!beside_.empty()) unlink(beside_.c_str());
}

bool FileReplacement::Write(std::string_view piece) {
  if (file_.is_valid() && !WriteFully(file_.get(), piece.data(), piece.size())) file_.reset();
  return file_.is_valid();
}

bool FileReplacement::Commit() {
  // Some file systems tell of a full disk only at the close.
  if (!file_.is_valid() || fsync(file_.get()) != 0 || close(file_.release()) != 0 ||
      rename(beside_.c_str(), target_.c_str()) != 0) {
    return false;
  }
  beside_.clear();
  return true;
}

}  // namespace base
