// Folders and files that have a fixed meaning.
#pragma once

#include "platform/base/file_path.h"

namespace base {

enum PathKey {
  DIR_EXE = 2,         // of the running program
  DIR_TEMP = 4,        // for small temporary files: the folder of DIR_RUNTIME
  FILE_EXE = 6,        // the running program itself
  DIR_APP_DATA = 109,  // the user's application data: XDG_DATA_HOME
  DIR_CONFIG = 110,    // the user's settings: XDG_CONFIG_HOME
  DIR_RUNTIME = 111,   // private to the user, for sockets, locks and temporary files
};

class PathService {
 public:
  // False when the folder can't be told, or is no safe place: that of
  // DIR_RUNTIME is made when missing and must belong to the user alone.
  static bool Get(int key, FilePath* path);
};

// For a path out of /proc: the system adds " (deleted)" once an update has replaced the file.
std::string_view WithoutDeletedMark(std::string_view path);

}  // namespace base
