// ReplaceFile for contents that come in pieces.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/files.h"

namespace base {

// Writes beside the file. Without a Commit that succeeds, the file stays as it was and
// nothing is left behind. For one thread.
class FileReplacement {
 public:
  explicit FileReplacement(const FilePath& path);
  ~FileReplacement();

  // After a failure, all later calls fail too.
  bool Write(std::string_view piece);
  // Once, at the end.
  bool Commit();

 private:
  const std::string target_;
  std::string beside_;  // empty when no such file stands
  ScopedFD file_;
};

}  // namespace base
