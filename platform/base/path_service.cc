/*
 * Looks each place up anew on every call: the user's folders in the environment, the program
 * through /proc. The helpers report failure as an empty path, and Get turns that into false, so
 * the caller's path is written only on success. The runtime folder alone is created here, and its
 * owner and mode are checked on each request.
 */
#include "platform/base/path_service.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

namespace base {
namespace {

// Unset, empty and relative values all give an empty path, so no result depends on the working
// directory.
FilePath FromEnvironment(const char* variable) {
  const char* value = getenv(variable);
  FilePath path = FilePath::FromUTF8(value ? value : "");
  return path.IsAbsolute() ? path : FilePath();
}

FilePath UserFolder(const char* variable, const wchar_t* below_home) {
  FilePath path = FromEnvironment(variable);
  if (!path.empty()) return path;
  FilePath home = FromEnvironment("HOME");
  return home.empty() ? home : home.Append(below_home);
}

FilePath ProgramFile() {
  std::error_code error;
  const std::string path = std::filesystem::read_symlink("/proc/self/exe", error).string();
  return FilePath::FromUTF8(WithoutDeletedMark(path));
}

FilePath RuntimeFolder() {
  FilePath above = FromEnvironment("XDG_RUNTIME_DIR");
  std::string folder = above.empty() ? "/tmp/zenmo_kelo-" + std::to_string(getuid())
                                     : above.AsUTF8() + "/zenmo_kelo";
  // The result is ignored because the folder may exist already; the checks below decide.
  mkdir(folder.c_str(), 0700);
  struct stat status;
  // lstat doesn't follow a symbolic link, so a link fails S_ISDIR. Mode 0700 passes; 0750 leaves
  // 050 and fails.
  bool safe = lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) &&
              status.st_uid == getuid() && (status.st_mode & 077) == 0;
  return safe ? FilePath::FromUTF8(folder) : FilePath();
}

}  // namespace

bool PathService::Get(int key, FilePath* path) {
  FilePath found;
  switch (key) {
    case FILE_EXE: found = ProgramFile(); break;
    case DIR_EXE:
      found = ProgramFile();
      if (!found.empty()) found = found.DirName();
      break;
    case DIR_APP_DATA: found = UserFolder("XDG_DATA_HOME", L".local/share"); break;
    case DIR_CONFIG: found = UserFolder("XDG_CONFIG_HOME", L".config"); break;
    case DIR_TEMP:
    case DIR_RUNTIME: found = RuntimeFolder(); break;
  }
  // An unknown key ends here too.
  if (found.empty()) return false;
  *path = found;
  return true;
}

std::string_view WithoutDeletedMark(std::string_view path) {
  constexpr std::string_view kMark = " (deleted)";
  if (path.ends_with(kMark)) path.remove_suffix(kMark.size());
  return path;
}

}  // namespace base
