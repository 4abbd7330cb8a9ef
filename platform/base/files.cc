/*
 * Reads, replaces, deletes and lists files through POSIX calls and std::filesystem, and tells of
 * failures by return values. The loops that read and write go on after a signal or a short count,
 * so callers needn't. FileEnumerator keeps two lists: the folders still to be read and the matches
 * of the one read last. Next gives out the second and refills it from the first.
 */
#include "platform/base/files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>

#include "platform/base/encodings.h"
#include "platform/base/file_replacement.h"
#include "platform/base/regular_file.h"
#include "platform/base/strings.h"

namespace base {

void ScopedFD::reset(int fd) {
  // The old descriptor is closed first, so `fd` must not be the one already held.
  if (fd_ >= 0) close(fd_);
  fd_ = fd;
}

bool PathExists(const FilePath& path) { return access(path.AsUTF8().c_str(), F_OK) == 0; }

bool DirectoryExists(const FilePath& path) {
  FileInfo info;
  return GetFileInfo(path, &info) && info.is_directory;
}

bool GetFileInfo(const FilePath& path, FileInfo* info) {
  struct stat status;
  if (stat(path.AsUTF8().c_str(), &status) != 0) return false;
  *info = {status.st_size, S_ISDIR(status.st_mode),
           Time::FromTimeT(status.st_mtim.tv_sec) +
               TimeDelta::FromMicroseconds(status.st_mtim.tv_nsec / 1000)};
  return true;
}

bool CreateDirectory(const FilePath& path) {
  std::error_code error;
  // The error is left unread, as the check below decides: a folder that stands already is a
  // success, a plain file of that name is not.
  std::filesystem::create_directories(path.AsUTF8(), error);
  return DirectoryExists(path);
}

bool DeleteFile(const FilePath& path, bool recursive) {
  std::error_code error;
  if (recursive) {
    std::filesystem::remove_all(path.AsUTF8(), error);
    return !error;
  }
  // A missing file counts as deleted, as it does for remove_all above. A folder makes unlink fail.
  return unlink(path.AsUTF8().c_str()) == 0 || errno == ENOENT;
}

bool ReadFileToString(const FilePath& path, std::string* contents, int64_t limit) {
  const ScopedFD file = OpenRegularFile(path);
  const int64_t size = SizeOf(file);
  if (!file.is_valid() || size > limit) return false;
  // The size is a guess: a file may grow, and those of the system tell none.
  std::string result(static_cast<size_t>(size), '\0');
  size_t length = 0;
  for (;;) {
    // Only a read of zero bytes tells the end, so there must be room for one more. A file of 8
    // bytes fills the string, which grows to 4104; the next read gives 0 and the text is cut back
    // to 8.
    if (length == result.size()) result.resize(length + 4096);
    ssize_t got = read(file.get(), result.data() + length, result.size() - length);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return false;
    if (got == 0) break;
    length += static_cast<size_t>(got);
    // Checked again here, as the file may hold more than the size it told.
    if (static_cast<int64_t>(length) > limit) return false;
  }
  result.resize(length);
  *contents = std::move(result);
  return true;
}

bool ReplaceFile(const FilePath& path, std::string_view contents) {
  FileReplacement replacement(path);
  return replacement.Write(contents) && replacement.Commit();
}

ScopedFD CreateNamelessFile() {
  const char* chosen = getenv("TMPDIR");
  const std::string folder = chosen && *chosen ? chosen : "/tmp";
  ScopedFD file(open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600));
  if (file.is_valid()) return file;
  // Not every file system has them.
  std::string path = folder + "/zenmo-XXXXXX";
  // mkostemp writes the name it chose over the X's in `path`, and unlink needs that name. Once
  // unlinked, the file lives on until its descriptor is closed.
  file.reset(mkostemp(path.data(), O_CLOEXEC));
  if (file.is_valid()) unlink(path.c_str());
  return file;
}

bool WriteFully(int fd, const void* data, size_t size) {
  const char* next = static_cast<const char*>(data);
  while (size > 0) {
    ssize_t written = write(fd, next, size);
    if (written < 0 && errno == EINTR) continue;
    // Zero counts as a failure too, or the loop might never end.
    if (written <= 0) return false;
    next += written;
    size -= static_cast<size_t>(written);
  }
  return true;
}

int64_t ReadFullyAt(int fd, void* data, size_t size, int64_t offset) {
  size_t length = 0;
  while (length < size) {
    ssize_t got = pread(fd, static_cast<char*>(data) + length, size - length,
                        offset + static_cast<int64_t>(length));
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return -1;
    // The file ends here: the caller gets a count below `size`, not an error.
    if (got == 0) break;
    length += static_cast<size_t>(got);
  }
  return static_cast<int64_t>(length);
}

FileEnumerator::FileEnumerator(const FilePath& folder, bool recursive, int kinds,
                               std::wstring pattern)
    : recursive_(recursive), kinds_(kinds), pattern_(std::move(pattern)), folders_{folder} {}

FilePath FileEnumerator::Next() {
  // A loop, as a folder may hold no match. The folder found last is read first.
  while (next_ == found_.size()) {
    if (folders_.empty()) return FilePath();
    FilePath folder = std::move(folders_.back());
    folders_.pop_back();
    ReadFolder(folder);
  }
  return found_[next_++];
}

void FileEnumerator::ReadFolder(const FilePath& folder) {
  found_.clear();
  next_ = 0;
  // A folder that can't be opened counts as empty, and the walk goes on.
  DIR* entries = opendir(folder.AsUTF8().c_str());
  if (!entries) return;
  while (const dirent* entry = readdir(entries)) {
    std::string_view name = entry->d_name;
    if (name == "." || name == "..") continue;
    // A path would take it for a separator, and name something else.
    if (name.find('\\') != name.npos) continue;
    const std::wstring wide_name = FileNameToWide(name);
    struct stat status;
    if (fstatat(dirfd(entries), entry->d_name, &status, AT_SYMLINK_NOFOLLOW) != 0) continue;
    bool link = S_ISLNK(status.st_mode);
    // A link is listed as the kind of its target; one that leads nowhere is left out.
    if (link && fstatat(dirfd(entries), entry->d_name, &status, 0) != 0) continue;
    bool is_folder = S_ISDIR(status.st_mode);
    FilePath path = folder.Append(wide_name);
    // Queued whether or not its own name matches, since the pattern is for the entries and not for
    // the way to them. Following links could lead in circles.
    if (is_folder && recursive_ && !link) folders_.push_back(path);
    if ((kinds_ & (is_folder ? DIRECTORIES : FILES)) && MatchesPattern(wide_name, pattern_)) {
      found_.push_back(path);
    }
  }
  closedir(entries);
}

}  // namespace base
